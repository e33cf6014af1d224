#include "simulator/devices/colored_light.h"

static const Behaviour color_v2("color_v2", [](SimulatedDevice &device) {
    equip_colored_light(device, "get_configuration", [&] { return device.get("get_light") == true; });
});
