#include "simulator/devices/current_loop.h"

static const Behaviour industrial_dual_0_20ma_v2("industrial_dual_0_20ma_v2", [](SimulatedDevice &device) {
    equip_current_loops(device);
    device.set("get_channel_led_config", 3);
    device.set("get_channel_led_status_config", {{"min", 4'000'000}, {"max", 20'000'000}, {"config", 1}});
});
