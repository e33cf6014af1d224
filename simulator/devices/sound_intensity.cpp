#include "simulator/behaviour.h"

// A quiet room in which a person speaks now and then.
static const Behaviour sound_intensity("sound_intensity", [](SimulatedDevice &device) {
    device.live("get_intensity", [&] {
        double voice = std::max(0.0, wave(device, 9s)) * std::abs(wave(device, 400ms));
        return 90 + 15 * wave(device, 700ms) + 1'300 * voice;
    });
});
