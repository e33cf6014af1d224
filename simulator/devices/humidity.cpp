#include "simulator/devices/surroundings.h"

static const Behaviour humidity("humidity", [](SimulatedDevice &device) {
    device.live("get_humidity", [&] { return 10 * get_room_humidity(device); });
});
