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

// Settings stored by a WIFI extension. Those that the Master's firmware doesn't support stay empty.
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

// Secrets that can be replaced, but are never shown.
struct WifiSecrets {
    std::optional<std::string> key;          // nullopt if the present one is to be kept
    std::array<std::string, 3> certificates; // CA certificate, client certificate, private key; empty for none
};

// Gets the name of the current step and its progress, from 0 to 1. May throw to cancel the upload.
using UploadProgress = std::function<void(const QString &text, double done)>;

SaveResult save_wifi_settings(const QuorbMaster &master, const Version &firmware, const WifiSettings &settings,
                              const WifiSecrets &secrets, const UploadProgress &progress);

} // namespace master
