#include "simulator/devices/surroundings.h"

static const Behaviour humidity_v2("humidity_v2", [](SimulatedDevice &device) {
    device.set("get_moving_average_configuration", {5, 5});
    device.live("get_humidity", [&] { return 100 * get_room_humidity(device); });
    device.live("get_temperature", [&] { return 100 * get_room_temperature(device); });
});
