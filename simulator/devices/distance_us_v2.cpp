#include "simulator/behaviour.h"

static const Behaviour distance_us_v2("distance_us_v2", [](SimulatedDevice &device) {
    device.live("get_distance", [&] { return 820 + 510 * wave(device, 8s); });
});
