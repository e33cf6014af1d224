#pragma once

#include "simulator/devices/surroundings.h"

// A white sheet, alternately in daylight and lamplight. configuration is the getter of gain and integration time.
inline void equip_colored_light(SimulatedDevice &device, const std::string &configuration,
                                const std::function<bool()> &is_lamp_on) {
    device.set(configuration, {3, 3});

    // Converts illuminance to the counts of the sensor.
    const auto count = [&device, configuration](double lux) {
        constexpr std::array GAINS = {1.0, 4.0, 16.0, 60.0};
        constexpr std::array INTEGRATION_TIMES_MS = {2.4, 24.0, 101.0, 154.0, 700.0};
        const json values = device.get(configuration);
        return lux * GAINS.at(values["gain"]) * INTEGRATION_TIMES_MS.at(values["integration_time"]) / 700;
    };
    const auto get_lux = [&device, is_lamp_on] { return 260 + 180 * wave(device, 40s) + (is_lamp_on() ? 900 : 0); };
    const auto get_warmth = [&device] { return 0.5 + 0.45 * wave(device, 25s); }; // 0 for daylight, 1 for lamplight

    device.live("get_color", [=] {
        constexpr double COUNTS_PER_LUX_COUNT = 4;
        const double clear = COUNTS_PER_LUX_COUNT * count(get_lux()), warmth = get_warmth();
        json counts = json::array();
        for (const double part : {0.34 + 0.2 * warmth, 0.36, 0.34 - 0.2 * warmth, 1.0})
            counts.push_back(std::min(clear * part, 65'535.0));
        return counts;
    });
    device.live("get_illuminance", [=] { return count(get_lux()); });
    device.live("get_color_temperature", [=] { return 1e6 / std::lerp(150, 370, get_warmth()); });
}
