#include "simulator/devices/surroundings.h"

static const Behaviour accelerometer_v2("accelerometer_v2", [](SimulatedDevice &device) {
    device.set("get_configuration", {{"data_rate", 7}, {"full_scale", 0}});
    device.live("get_acceleration", [&] { return get_acceleration(device, 10'000); });
});
