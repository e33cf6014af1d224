#include "simulator/devices/surroundings.h"

static const Behaviour analog_in_v2("analog_in_v2", [](SimulatedDevice &device) {
    device.set("get_moving_average", 50);
    device.live("get_voltage", [&] { return get_supply_voltage(device); });
});
