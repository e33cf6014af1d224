#include "simulator/devices/surroundings.h"

static const Behaviour voltage("voltage", [](SimulatedDevice &device) {
    device.live("get_voltage", [&] { return get_supply_voltage(device); });
});
