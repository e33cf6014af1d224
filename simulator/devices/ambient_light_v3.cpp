#include "simulator/behaviour.h"

// Light that follows a day of four minutes, with clouds.
static const Behaviour ambient_light_v3("ambient_light_v3", [](SimulatedDevice &device) {
    device.live("get_illuminance", [&] {
        double sun = std::max(0.0, std::sin(2 * M_PI * device.seconds() / 240));
        return 1'200 + 480'000 * sun * (0.8 + 0.2 * wave(device, 11s));
    });
});
