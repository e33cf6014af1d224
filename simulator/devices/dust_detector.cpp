#include "simulator/behaviour.h"

static const Behaviour dust_detector("dust_detector", [](SimulatedDevice &device) {
    device.live("get_dust_density", [&] { return 38 + 12 * wave(device, 20s); });
});
