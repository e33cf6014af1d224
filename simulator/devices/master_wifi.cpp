#include "simulator/behaviour.h"

namespace {

// Addresses assigned by the access point. The extension reports their last byte first.
const json WIFI_LEASE = {
    {"ip", {43, 178, 168, 192}}, {"subnet_mask", {0, 255, 255, 255}}, {"gateway", {1, 178, 168, 192}}};

// The first WIFI extension.
const Behaviour wifi("master", [](SimulatedDevice &device) {
    device.set("get_wifi_configuration", {{"ssid", "Workshop"}, {"port", 4223}});
    device.set("get_wifi_encryption", {{"key", "-"}, {"key_index", 1}});
    // Doesn't include the power mode, which a reset sets back to full speed.
    keep_settings(device, {"wifi_configuration", "wifi_encryption", "wifi_regulatory_domain", "long_wifi_key",
                           "wifi_hostname", "wifi_authentication_secret"});
    device.on("set_wifi_certificate", [&](const json &slot) {
        device.set("get_wifi_certificate", {{"data", slot["data"]}, {"data_length", slot["data_length"]}},
                   slot["index"]);
    });

    // The Master reports the state of the radio at the last refresh.
    auto radio = std::make_shared<json>(json{{"mac_address", {12, 3, 161, 51, 246, 0}},
                                             {"bssid", {7, 90, 212, 46, 37, 196}},
                                             {"channel", 6},
                                             {"rssi", -58},
                                             {"state", 1}});
    device.on("refresh_wifi_status", [&device, radio] { (*radio)["rssi"] = int(-58 + 9 * wave(device, 50s)); });
    device.live("get_wifi_status", [&device, radio] {
        const json configuration = device.get("get_wifi_configuration");
        json status = *radio;
        for (const auto &[name, address] : WIFI_LEASE.items())
            status[name] = configuration["connection"].get<int>() % 2 == 0 ? address : configuration[name];
        status["rx_count"] = int(1'100 * device.seconds());
        status["tx_count"] = int(7'000 * device.seconds());
        return status;
    });
});

} // namespace
