#include "simulator/devices/surroundings.h"

static const Behaviour analog_in("analog_in", [](SimulatedDevice &device) {
    device.set("get_averaging", 50);
    device.live("get_voltage", [&] { return get_supply_voltage(device); });
});
