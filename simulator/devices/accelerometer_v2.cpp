#include "simulator/behaviour.h"

// The module lies in a hand that tilts it.
static const Behaviour accelerometer_v2("accelerometer_v2", [](SimulatedDevice &device) {
    device.live("get_acceleration", [&] {
        double pitch = 0.6 * wave(device, 5s), roll = 0.8 * wave(device, 3s, 0.3);
        return json{10'000 * std::sin(pitch), 10'000 * std::cos(pitch) * std::sin(roll),
                    10'000 * std::cos(pitch) * std::cos(roll)};
    });
});
