#pragma once

#include "simulator/behaviour.h"

// Common parts of the motor drivers.

// Returns the velocity after some seconds on its way to wanted. Rates are per second; 0 means an immediate change.
inline double ramp(double velocity, double wanted, double acceleration, double deceleration, double seconds) {
    const bool slower = velocity != 0 && (std::abs(wanted) < std::abs(velocity) || (wanted < 0) != (velocity < 0));
    const double rate = slower ? deceleration : acceleration;
    if (rate == 0)
        return wanted;
    const double step = rate * seconds;
    return velocity < wanted ? std::min(velocity + step, wanted) : std::max(velocity - step, wanted);
}

// A movement that accelerates, runs, and decelerates in time to stop at its target.
struct Travel {
    double position = 0, velocity = 0;

    // Returns whether it has reached the target.
    bool go_on(double target, double maximum, double acceleration, double deceleration, double seconds) {
        const double way = target - position;
        const double in_time = deceleration == 0 ? maximum : std::sqrt(2 * deceleration * std::abs(way)) + 1;
        velocity = ramp(velocity, std::copysign(std::min(maximum, in_time), way), acceleration, deceleration, seconds);
        const double before = std::exchange(position, position + velocity * seconds);
        if (velocity == 0 || (target - before) * (target - position) > 0)
            return false;
        *this = {target, 0};
        return true;
    }
};

// Reports an undervoltage when all supplies are below the minimum. A supply that isn't connected has 0 V.
inline void watch_supply(SimulatedDevice &device, const std::vector<std::string> &voltages) {
    const auto check = [&device, voltages] {
        int supply = 0;
        for (const std::string &voltage : voltages)
            supply = std::max(supply, device.get(voltage).get<int>());
        if (supply < device.get("get_minimum_voltage"))
            device.callback("CALLBACK_UNDER_VOLTAGE", supply);
    };
    device.set(voltages.back(), 12000);
    for (const std::string &voltage : voltages)
        device.on_change(voltage, check);
    device.on_change("get_minimum_voltage", check);
}

// Two inputs whose edges can stop the motor. The action is a mask with a bit for each edge and way of stopping.
inline void watch_inputs(SimulatedDevice &device, std::function<void()> stop, std::function<void()> full_brake) {
    device.set("get_gpio_configuration", {100, 65535});
    auto last = std::make_shared<json>(device.get("get_gpio_state"));
    device.on_change("get_gpio_state", [=, &device] {
        const json state = device.get("get_gpio_state"), before = std::exchange(*last, state);
        for (int channel = 0; channel < 2; ++channel) {
            if (state[channel] == before[channel])
                continue;
            const int action = device.get("get_gpio_action", channel), edge = state[channel] == true ? 0 : 1;
            if (action & 4 << edge)
                full_brake();
            else if (action & 1 << edge)
                stop();
        }
    });
}
