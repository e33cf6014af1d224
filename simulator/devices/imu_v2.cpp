#include "simulator/devices/sensor_fusion.h"

static const Behaviour imu_v2("imu_v2", [](SimulatedDevice &device) {
    sensor_fusion::equip(device);
    device.set("are_leds_on", true);
});
