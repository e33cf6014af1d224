#include "simulator/behaviour.h"

// The device repeatedly drives across a line.
static const Behaviour line("line", [](SimulatedDevice &device) {
    device.live("get_reflectivity", [&] { return 2'050 + 1'600 * std::tanh(6 * wave(device, 4s)); });
});
