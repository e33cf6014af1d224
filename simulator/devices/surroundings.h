#pragma once

#include "simulator/behaviour.h"

// Environment of the devices, shared by all, so that their readings are consistent.

inline double get_room_temperature(const SimulatedDevice &device) { // °C
    return 21.8 + 0.9 * wave(device, 90s);
}

inline double get_room_humidity(const SimulatedDevice &device) { // %RH, less in warmer air
    return 47 - 3.5 * wave(device, 90s);
}

inline double get_supply_voltage(const SimulatedDevice &device) { // mV
    return 12'080 + 40 * wave(device, 15s);
}

// Varies between 0 and 1 over a day of four minutes, with clouds.
inline double get_sunshine(const SimulatedDevice &device) {
    return std::max(0.0, std::sin(2 * M_PI * device.seconds() / 240)) * (0.8 + 0.2 * wave(device, 11s));
}

inline double get_lamplight(const SimulatedDevice &device) { // lx, also at night
    return 12 + 3 * wave(device, 17s);
}

// Acceleration of a device that is tilted by hand.
inline json get_acceleration(const SimulatedDevice &device, double units_per_g) {
    double pitch = 0.6 * wave(device, 5s), roll = 0.8 * wave(device, 3s, 0.3);
    return json{units_per_g * std::sin(pitch), units_per_g * std::cos(pitch) * std::sin(roll),
                units_per_g * std::cos(pitch) * std::cos(roll)};
}
