#include "simulator/behaviour.h"
#include "simulator/devices/pixel_display.h"

static const Behaviour oled_128x64_v2("oled_128x64_v2", [](SimulatedDevice &device) {
    device.set("get_display_configuration", {140, false, true});
    equip_pixel_display(device);
});
