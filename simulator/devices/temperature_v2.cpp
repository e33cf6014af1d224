#include "simulator/behaviour.h"

static const Behaviour temperature_v2("temperature_v2", [](SimulatedDevice &device) {
    device.live("get_temperature", [&] { return 2'150 + 120 * wave(device, 90s); });
});
