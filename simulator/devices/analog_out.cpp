#include "simulator/behaviour.h"

// Gives a voltage, or ties its output to ground through a resistor. The normal mode starts at 0 V.
static const Behaviour analog_out("analog_out", [](SimulatedDevice &device) {
    device.on("set_voltage", [&] { device.store("get_mode", 0); });
    device.on("set_mode", [&] { device.store("get_voltage", 0); });
});
