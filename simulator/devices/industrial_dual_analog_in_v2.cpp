#include "simulator/devices/mcp3911.h"

static const Behaviour industrial_dual_analog_in_v2("industrial_dual_analog_in_v2", [](SimulatedDevice &device) {
    equip_mcp3911(device);
    device.live("get_all_voltages", [&] { return json{device.get("get_voltage", 0), device.get("get_voltage", 1)}; });
    device.set("get_channel_led_config", 3);
    device.set("get_channel_led_status_config", {{"min", 0}, {"max", 10'000}, {"config", 1}});
});
