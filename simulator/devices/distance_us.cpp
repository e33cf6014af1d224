#include "simulator/behaviour.h"

static const Behaviour distance_us("distance_us", [](SimulatedDevice &device) {
    device.set("get_moving_average", 20);
    device.live("get_distance_value", [&] { return 1'400 + 900 * wave(device, 8s); });
});
