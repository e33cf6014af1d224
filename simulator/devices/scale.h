#pragma once

#include "simulator/behaviour.h"

// A scale with a changing load. Calibrating it with 0 g sets the zero point of the empty scale. After that, a known
// weight lies on it, for the second step of the calibration, and stays there.
inline void equip_scale(SimulatedDevice &device) {
    struct Scale {
        double zero = 0, grams_per_unit = 1, tare = 0;
        bool has_known_weight = false;
    };
    constexpr double EMPTY = 8'300, KNOWN_WEIGHT = 11'400; // in units of the converter
    auto scale = std::make_shared<Scale>(Scale{.zero = EMPTY, .grams_per_unit = 0.41});
    auto get_units = [&device, scale] {
        const double load = scale->has_known_weight ? KNOWN_WEIGHT : 4'500 + 4'000 * wave(device, 25s);
        return EMPTY + load + 2 * wave(device, 1s);
    };
    auto get_weight = [=] { return (get_units() - scale->zero) * scale->grams_per_unit; };

    device.live("get_weight", [=] { return get_weight() - scale->tare; });
    device.on("tare", [=] { scale->tare = get_weight(); });
    device.on("calibrate", [=](int grams) {
        if (grams == 0)
            *scale = {.zero = EMPTY, .grams_per_unit = scale->grams_per_unit, .has_known_weight = true};
        else
            scale->grams_per_unit = grams / (get_units() - scale->zero);
    });
    device.set("get_moving_average", 4);
    keep_settings(device, {"configuration"});
}
