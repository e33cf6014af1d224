#include "simulator/behaviour.h"

static const Behaviour co2("co2", [](SimulatedDevice &device) {
    device.live("get_co2_concentration", [&] { return 620 + 140 * wave(device, 150s); });
});
