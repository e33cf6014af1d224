#include "simulator/devices/surroundings.h"

static const Behaviour accelerometer("accelerometer", [](SimulatedDevice &device) {
    device.set("get_configuration", {{"data_rate", 6}, {"full_scale", 1}, {"filter_bandwidth", 2}});
    device.live("get_acceleration", [&] { return get_acceleration(device, 1'000); });
    device.live("get_temperature", [&] { return get_room_temperature(device); });
});
