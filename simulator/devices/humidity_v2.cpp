#include "simulator/behaviour.h"

static const Behaviour humidity_v2("humidity_v2", [](SimulatedDevice &device) {
    device.live("get_humidity", [&] { return 4'700 + 350 * wave(device, 120s); });
    device.live("get_temperature", [&] { return 2'180 - 90 * wave(device, 120s); });
});
