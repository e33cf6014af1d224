#include "simulator/devices/laser_target.h"

static const Behaviour laser_range_finder("laser_range_finder", [](SimulatedDevice &device) {
    device.set("get_sensor_hardware_version", 3);
    device.set("get_configuration", {128, false, 0, 10});
    equip_laser_target(device, "is_laser_enabled");
});
