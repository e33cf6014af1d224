#include "simulator/behaviour.h"

namespace {

constexpr std::string_view EXTENSIONS[] = {"is_chibi_present", "is_rs485_present", "is_wifi_present",
                                           "is_ethernet_present", "is_wifi2_present"};

// Addresses that the Ethernet extension gets by DHCP.
const json LEASE = {{"ip", {192, 168, 178, 42}}, {"subnet_mask", {255, 255, 255, 0}}, {"gateway", {192, 168, 178, 1}}};

void serve_ethernet(SimulatedDevice &device) {
    auto names = std::make_shared<json>(json{{"hostname", "quorb"}, {"mac_address", {64, 216, 85, 2, 161, 0}}});
    device.on("set_ethernet_hostname", [=](const json &hostname) { (*names)["hostname"] = hostname; });
    device.on("set_ethernet_mac_address", [=](const json &address) { (*names)["mac_address"] = address; });
    device.live("get_ethernet_status", [=, &device] {
        json status = device.get("get_ethernet_configuration");
        if (status["connection"] == 0)
            status.update(LEASE);
        status.update(*names);
        status["rx_count"] = int(1'500 * device.seconds());
        status["tx_count"] = int(9'000 * device.seconds());
        return status;
    });
}

const Behaviour master("master", [](SimulatedDevice &device) {
    device.set("get_connection_type", 1); // USB
    device.live("get_stack_voltage", [&] { return 12'060 + 25 * wave(device, 40s); });
    device.live("get_stack_current", [&] { return 240 + 60 * wave(device, 7s); });
    device.live("get_usb_voltage", [&] { return 5'020 + 12 * wave(device, 30s); });

    // An extension is present if one of the two positions has its type: set("get_extension_type", 4, 0) adds Ethernet.
    for (int type = 1; type <= int(std::size(EXTENSIONS)); ++type) {
        device.live(EXTENSIONS[type - 1], [&device, type] {
            return device.get("get_extension_type", 0) == type || device.get("get_extension_type", 1) == type;
        });
    }
    device.on("set_extension_type",
              [&](const json &type) { device.set("get_extension_type", type["exttype"], type["extension"]); });
    keep_settings(device, {"chibi_address", "chibi_master_address", "chibi_frequency", "chibi_channel", "rs485_address",
                           "rs485_configuration", "ethernet_configuration", "ethernet_websocket_configuration",
                           "ethernet_authentication_secret"});
    for (const std::string name : {"chibi_slave_address", "rs485_slave_address"})
        device.on("set_" + name,
                  [&device, name](const json &slave) { device.set("get_" + name, slave["address"], slave["num"]); });
    device.live("get_chibi_signal_strength", [&] { return 70 + 8 * wave(device, 20s); });
    device.set("get_rs485_configuration", {{"speed", 2'000'000}, {"parity", "n"}, {"stopbits", 1}});
    device.set("get_ethernet_configuration", {{"port", 4223}});
    device.set("get_ethernet_websocket_configuration", {{"sockets", 3}, {"port", 4280}});
    serve_ethernet(device);
});

} // namespace
