#pragma once

#include "simulator/devices/stepper_motor.h"

// A stepper motor with a silent driver, which also reports its state.
inline std::shared_ptr<StepperMotor> equip_silent_stepper(SimulatedDevice &device, const std::string &enabled) {
    auto motor = equip_stepper_motor(device, enabled);
    device.set("get_step_configuration", {0, true});
    device.set("get_basic_configuration", {200, 800, 0, 1000, 500, 500, 1000, false});
    device.set("get_spreadcycle_configuration", {4, false, 0, 0, 0, 0, 0, 1, false});
    device.set("get_stealth_configuration", {true, 128, 4, true, false, 1});
    device.set("get_coolstep_configuration", {2, 10, 0, 0, 0, 0, 0});
    device.live("get_driver_status", [=, &device] {
        const bool turns = motor->velocity() > 0;
        const int load = turns ? 90 + int(20 * wave(device, 5s)) : 0;
        return json{0, 0, 0, false, turns ? 31 : 15, false, load, turns ? 100 : 0};
    });
    return motor;
}
