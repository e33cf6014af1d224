#pragma once

#include "simulator/devices/drivers.h"

// A stepper motor and its driver. It accelerates, runs, and decelerates in time to stop at its target.
class StepperMotor {
public:
    StepperMotor(SimulatedDevice &device, std::string enabled) : device_(device), enabled_(std::move(enabled)) {}

    void drive(int direction) { // 0 stops
        target_.reset();
        direction_ = direction;
    }
    void full_brake() {
        drive(0);
        travel_.velocity = 0;
    }
    void drive_to(int64_t position) {
        target_ = position;
        if (device_.get(enabled_) == true && position == this->position())
            arrive(position);
    }
    void set_position(int position) {
        travel_.position = position;
        full_brake();
    }

    void move() {
        const double now = device_.seconds(), seconds = now - std::exchange(last_, now);
        if (device_.get(enabled_) == false)
            return full_brake();
        const json ramping = device_.get("get_speed_ramping");
        const double maximum = device_.get("get_max_velocity");
        const double acceleration = ramping["acceleration"], deceleration = ramping["deacceleration"];
        if (target_) {
            if (travel_.go_on(double(*target_), maximum, acceleration, deceleration, seconds))
                arrive(*target_);
            return;
        }
        travel_.velocity = ramp(travel_.velocity, direction_ * maximum, acceleration, deceleration, seconds);
        travel_.position += travel_.velocity * seconds;
    }

    int velocity() const { return int(std::abs(travel_.velocity)); }
    int64_t position() const { return std::llround(travel_.position); }
    int64_t remaining_steps() const { return target_ ? *target_ - position() : 0; }

private:
    void arrive(int64_t target) {
        full_brake();
        device_.callback("CALLBACK_POSITION_REACHED", target);
    }

    SimulatedDevice &device_;
    const std::string enabled_; // getter
    std::optional<int64_t> target_;
    int direction_ = 0;
    Travel travel_;
    double last_ = 0;
};

inline std::shared_ptr<StepperMotor> equip_stepper_motor(SimulatedDevice &device, const std::string &enabled) {
    auto motor = std::make_shared<StepperMotor>(device, enabled);
    device.set("get_max_velocity", 2000);
    device.set("get_speed_ramping", {2000, 2000});
    device.set("get_motor_current", 800);
    device.set("get_minimum_voltage", 8000);
    device.live("get_current_velocity", [=] { return motor->velocity(); });
    device.live("get_current_position", [=] { return motor->position(); });
    device.live("get_remaining_steps", [=] { return motor->remaining_steps(); });
    device.on("set_current_position", [=](int position) { motor->set_position(position); });
    device.on("set_target_position", [=](int position) { motor->drive_to(position); });
    device.on("set_steps", [=](int steps) { motor->drive_to(motor->position() + steps); });
    device.on("drive_forward", [=] { motor->drive(1); });
    device.on("drive_backward", [=] { motor->drive(-1); });
    device.on("stop", [=] { motor->drive(0); });
    device.on("full_brake", [=] { motor->full_brake(); });
    device.every("motor", 10ms, [=] { motor->move(); });
    return motor;
}
