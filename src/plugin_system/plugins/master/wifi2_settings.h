#pragma once

#include <optional>
#include <string>

#include "bindings/quorb_master.h"
#include "core/version.h"
#include "plugin_system/parts/save_and_tell.h"

namespace master {

// What the WIFI extension 2.0 can do depends on its firmware, and on that of the Master.
struct Wifi2Features {
    Wifi2Features(const Version &master, const Version &extension);

    bool mesh;
    bool website_switch;   // before, the web interface was switched off by its port
    bool tells_encryption; // of the client, by a password that isn't empty
    bool hides_passwords;  // so that they can't be compared
    bool hides_mesh_password;
};

// All that the extension has stored.
struct Wifi2Settings {
    std::string secret;
    QuorbMaster::Wifi2Configuration general;
    QuorbMaster::Wifi2ClientConfiguration client;
    std::string client_hostname;
    QuorbMaster::Wifi2APConfiguration access_point;
    QuorbMaster::Wifi2MeshConfiguration mesh;
    std::string mesh_router_ssid;
    // Nothing where one wasn't read, or is to stay. Empty for a network without encryption.
    std::optional<std::string> client_password, access_point_password, mesh_router_password;
};

// These run on the background worker.
Wifi2Settings read_wifi2_settings(const QuorbMaster &master, const Wifi2Features &features);
SaveResult save_wifi2_settings(const QuorbMaster &master, const Wifi2Features &features, const Wifi2Settings &settings);

} // namespace master
