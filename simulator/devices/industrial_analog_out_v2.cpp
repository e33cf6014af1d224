#include "simulator/devices/linked_output.h"

static const Behaviour industrial_analog_out_v2("industrial_analog_out_v2", [](SimulatedDevice &device) {
    equip_linked_output(device);
    device.set("get_out_led_config", 3);
    device.set("get_out_led_status_config", {{"min", 0}, {"max", 10'000}, {"config", 1}});
});
