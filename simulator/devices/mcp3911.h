#pragma once

#include "simulator/behaviour.h"

// A battery and a sine wave at the inputs of an inaccurate analog-to-digital converter. The module corrects each
// reading with the stored offset and gain, and converts it to millivolts.
inline void equip_mcp3911(SimulatedDevice &device) {
    constexpr double MILLIVOLTS_PER_COUNT = 244.0 / 44983, UNIT_GAIN = 1 << 23;
    device.set("get_calibration", {{"offset", {-150, 90}}, {"gain", {-83'000, 42'000}}});
    keep_settings(device, {"calibration"});
    device.live("get_adc_values", [&] {
        const double battery = 12'600 + 5 * wave(device, 40s), sine = 8'000 * std::sin(2 * M_PI * device.seconds() / 8);
        return json{1.01 * battery / MILLIVOLTS_PER_COUNT + 150, 0.995 * sine / MILLIVOLTS_PER_COUNT - 90};
    });
    device.live("get_voltage", [&](const json &channel) {
        const json calibration = device.get("get_calibration");
        const double reading = device.get("get_adc_values")[size_t(channel)];
        const double offset = calibration["offset"][size_t(channel)], gain = calibration["gain"][size_t(channel)];
        return (reading + offset) * (1 + gain / UNIT_GAIN) * MILLIVOLTS_PER_COUNT;
    });
}
