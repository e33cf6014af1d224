#include "simulator/devices/air_pressure.h"
#include "simulator/devices/surroundings.h"

static const Behaviour barometer("barometer", [](SimulatedDevice &device) {
    equip_barometer(device, 100, [] { return 0; });
    device.set("get_averaging", {25, 10, 10});
    device.live("get_chip_temperature", [&] { return 100 * get_room_temperature(device); });
});
