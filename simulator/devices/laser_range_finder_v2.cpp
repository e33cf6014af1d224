#include "simulator/devices/laser_target.h"

static const Behaviour laser_range_finder_v2("laser_range_finder_v2", [](SimulatedDevice &device) {
    device.set("get_configuration", {128, false, 0, 10});
    device.set("get_distance_led_config", 3);
    equip_laser_target(device, "get_enable");
});
