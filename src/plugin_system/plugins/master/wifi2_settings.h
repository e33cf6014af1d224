#pragma once

#include <optional>
#include <string>

#include "bindings/quorb_master.h"
#include "core/version.h"
#include "plugin_system/parts/save_and_tell.h"

namespace master {

// Features of the WIFI extension 2.0. They depend on its firmware, and on that of the Master.
struct Wifi2Features {
    Wifi2Features(const Version &master, const Version &extension);

    bool mesh;
    bool website_switch;   // without it, the web interface is disabled by its port
    bool tells_encryption; // an empty client password means an open network
    bool hides_passwords;  // passwords can't be read back
    bool hides_mesh_password;
};

// All settings that the extension stores.
struct Wifi2Settings {
    std::string secret;
    QuorbMaster::Wifi2Configuration general;
    QuorbMaster::Wifi2ClientConfiguration client;
    std::string client_hostname;
    QuorbMaster::Wifi2APConfiguration access_point;
    QuorbMaster::Wifi2MeshConfiguration mesh;
    std::string mesh_router_ssid;
    // nullopt if a password wasn't read, or is to be kept. Empty for a network without encryption.
    std::optional<std::string> client_password, access_point_password, mesh_router_password;
};

// Both functions block, and run on the background worker.
Wifi2Settings read_wifi2_settings(const QuorbMaster &master, const Wifi2Features &features);
SaveResult save_wifi2_settings(const QuorbMaster &master, const Wifi2Features &features, const Wifi2Settings &settings);

} // namespace master
