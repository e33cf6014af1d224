#include "simulator/devices/surroundings.h"

static const Behaviour temperature_v2("temperature_v2", [](SimulatedDevice &device) {
    device.live("get_temperature", [&] { return 100 * get_room_temperature(device); });
});
