#include "simulator/devices/colored_light.h"

static const Behaviour color("color", [](SimulatedDevice &device) {
    device.set("is_light_on", 1); // off
    equip_colored_light(device, "get_config", [&] { return device.get("is_light_on") == 0; });
});
