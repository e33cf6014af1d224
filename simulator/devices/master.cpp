#include "simulator/behaviour.h"

namespace {

constexpr std::string_view EXTENSIONS[] = {"is_chibi_present", "is_rs485_present", "is_wifi_present",
                                           "is_ethernet_present", "is_wifi2_present"};

const Behaviour master("master", [](SimulatedDevice &device) {
    device.set("get_connection_type", 1); // USB
    device.live("get_stack_voltage", [&] { return 12'060 + 25 * wave(device, 40s); });
    device.live("get_stack_current", [&] { return 240 + 60 * wave(device, 7s); });
    device.live("get_usb_voltage", [&] { return 5'020 + 12 * wave(device, 30s); });

    // An extension is there when one of the two places has its type: set("get_extension_type", 4, 0) fits Ethernet.
    for (int type = 1; type <= int(std::size(EXTENSIONS)); ++type) {
        device.live(EXTENSIONS[type - 1], [&device, type] {
            return device.get("get_extension_type", 0) == type || device.get("get_extension_type", 1) == type;
        });
    }
    device.on("set_ethernet_hostname", [&](const json &name) {
        device.store("get_ethernet_status", {{"hostname", name}});
    });
    device.on("set_ethernet_mac_address", [&](const json &address) {
        device.store("get_ethernet_status", {{"mac_address", address}});
    });
});

} // namespace
