#include "simulator/devices/surroundings.h"

static const Behaviour analog_out_v2("analog_out_v2", [](SimulatedDevice &device) {
    device.live("get_input_voltage", [&] { return get_supply_voltage(device); });
});
