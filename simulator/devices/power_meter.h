#pragma once

#include "simulator/behaviour.h"

// A motor on a 12 V battery. Voltage and current are slightly wrong until they are calibrated. Each pair is the prefix
// of a multiplier and a divisor field, or empty if the value can't be calibrated.
inline void equip_power_meter(SimulatedDevice &device, const std::string &voltage_pair,
                              const std::string &current_pair) {
    auto correct = [&device](double measured, const std::string &pair) {
        if (pair.empty())
            return measured;
        const json calibration = device.get("get_calibration");
        return measured * calibration[pair + "_multiplier"].get<double>() /
               calibration[pair + "_divisor"].get<double>();
    };
    device.live("get_voltage", [=, &device] { return correct(11'784 + 15 * wave(device, 15s), voltage_pair); });
    device.live("get_current", [=, &device] { return correct(2'455 + 700 * wave(device, 6s), current_pair); });
    device.live("get_power", [&device] {
        return device.get("get_voltage").get<double>() * device.get("get_current").get<double>() / 1000;
    });
    device.set("get_configuration", {{"averaging", 3}, {"voltage_conversion_time", 4}, {"current_conversion_time", 4}});
    keep_settings(device, {"calibration"});
}
