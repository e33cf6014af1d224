#include "simulator/devices/surroundings.h"

static const Behaviour temperature("temperature", [](SimulatedDevice &device) {
    device.live("get_temperature", [&] { return 100 * get_room_temperature(device); });
});
