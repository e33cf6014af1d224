#include "simulator/behaviour.h"

// Outputs a voltage, or connects the output to ground through a resistor. Setting the mode resets the voltage to 0 V.
static const Behaviour analog_out("analog_out", [](SimulatedDevice &device) {
    device.on("set_voltage", [&] { device.store("get_mode", 0); });
    device.on("set_mode", [&] { device.store("get_voltage", 0); });
});
