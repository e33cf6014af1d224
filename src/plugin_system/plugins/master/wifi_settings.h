#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "bindings/quorb_master.h"
#include "core/version.h"
#include "plugin_system/parts/save_and_tell.h"

namespace master {

// What a WIFI extension has stored. The firmware is that of the Master; a setting that came later stays empty.
struct WifiSettings {
    QuorbMaster::WifiConfiguration configuration;
    std::string username, password; // for WPA Enterprise
    std::uint8_t power_mode, regulatory_domain;
    QuorbMaster::WifiEncryption encryption;
    std::string hostname, secret;
};

constexpr Version LONG_KEY_FIRMWARE{2, 0, 2};
constexpr Version HOSTNAME_FIRMWARE{2, 0, 5};
constexpr Version SECRET_FIRMWARE{2, 2, 0};

WifiSettings read_wifi_settings(const QuorbMaster &master, const Version &firmware);

// What the extension keeps, but never shows as a whole.
struct WifiSecrets {
    std::optional<std::string> key;          // nothing if the present one is to stay
    std::array<std::string, 3> certificates; // CA certificate, client certificate, private key; empty for none
};

// Called with what is being done, and how much of it is done, from 0 to 1. May throw to end it.
using UploadProgress = std::function<void(const QString &text, double done)>;

SaveResult save_wifi_settings(const QuorbMaster &master, const Version &firmware, const WifiSettings &settings,
                              const WifiSecrets &secrets, const UploadProgress &progress);

} // namespace master
