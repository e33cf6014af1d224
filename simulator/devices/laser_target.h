#pragma once

#include "simulator/behaviour.h"

// A person walks back and forth in front of the sensor, which measures only while its laser is on.
inline void equip_laser_target(SimulatedDevice &device, const std::string &enabled) {
    device.set(enabled, true);
    device.set("get_moving_average", {10, 10});
    const auto get_distance = [](double seconds) { // m
        return 4.5 + 3.7 * std::sin(2 * M_PI * seconds / 14);
    };
    device.live("get_distance", [&device, enabled, get_distance] {
        return device.get(enabled) == true ? 100 * get_distance(device.seconds()) : 0;
    });
    device.live("get_velocity", [&device, enabled, get_distance] { // 1/100 m/s
        constexpr double STEP = 0.01;
        const double now = device.seconds();
        return device.get(enabled) == true ? 100 * (get_distance(now) - get_distance(now - STEP)) / STEP : 0;
    });
}
