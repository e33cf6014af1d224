#pragma once

#include "simulator/simulated_device.h"

#include <cmath>
#include <string>

// Behaviour of a device kind beyond its function tables: changing values, buttons, motors. Each kind has a file
// devices/<kind>.cpp:
//
//     static const Behaviour temperature_v2("temperature_v2", [](SimulatedDevice &device) {
//         device.live("get_temperature", [&] { return 2150 + 120 * wave(device, 90s); });
//     });
class Behaviour {
public:
    // An empty kind stands for all kinds.
    Behaviour(std::string_view kind, void (*equip)(SimulatedDevice &));

    // Applies all matching behaviours to a new device.
    static void equip(SimulatedDevice &device);
};

// Oscillates smoothly between -1 and 1, without ever repeating exactly.
inline double wave(const SimulatedDevice &device, std::chrono::duration<double> period, double phase = 0) {
    double angle = 2 * M_PI * (device.seconds() / period.count() + phase);
    return 0.8 * std::sin(angle) + 0.2 * std::sin(angle * 4.236);
}

// Lets settings survive a reset, like in non-volatile memory: keep_settings(device, {"calibration"}).
inline void keep_settings(SimulatedDevice &device, std::initializer_list<std::string> names) {
    for (const std::string &name : names)
        device.on("set_" + name, [&device, name](const json &value) { device.set("get_" + name, value); });
}
