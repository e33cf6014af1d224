#pragma once

#include "simulator/devices/drivers.h"

// A DC motor and its driver. The motor accelerates to the set velocity. The driver switches itself off if the motor
// draws too much current.
class DcMotor {
public:
    struct Driver {
        std::string enabled;                       // getter
        std::function<std::pair<int, int>()> ramp; // acceleration and deceleration
        std::function<bool()> tells_velocity_reached = [] { return true; };
    };

    DcMotor(SimulatedDevice &device, Driver driver) : device_(device), driver_(std::move(driver)) {}

    void move() {
        const double now = device_.seconds(), seconds = now - std::exchange(last_, now);
        const bool enabled = device_.get(driver_.enabled);
        const int wanted = enabled ? device_.get("get_velocity").get<int>() : 0;
        const auto [acceleration, deceleration] = enabled ? driver_.ramp() : std::pair(COASTING, COASTING);
        if (velocity_ == wanted)
            return;
        velocity_ = ramp(velocity_, wanted, acceleration, deceleration, seconds);
        if (velocity_ == wanted && enabled && driver_.tells_velocity_reached())
            device_.callback("CALLBACK_VELOCITY_REACHED", wanted);
    }
    void full_brake() {
        velocity_ = 0;
        device_.store("get_velocity", 0);
    }
    void check_current(int milliamperes) {
        if (milliamperes <= HIGHEST_CURRENT || device_.get(driver_.enabled) == false)
            return;
        device_.store(driver_.enabled, false);
        device_.callback("CALLBACK_EMERGENCY_SHUTDOWN");
    }

    int velocity() const { return int(velocity_); }
    int current() const { return 20 + int(std::abs(velocity_) / 20); } // mA

private:
    static constexpr int COASTING = 40000, HIGHEST_CURRENT = 5000;

    SimulatedDevice &device_;
    const Driver driver_;
    double velocity_ = 0, last_ = 0;
};

inline std::shared_ptr<DcMotor> equip_dc_motor(SimulatedDevice &device, DcMotor::Driver driver) {
    auto motor = std::make_shared<DcMotor>(device, std::move(driver));
    device.live("get_current_velocity", [=] { return motor->velocity(); });
    device.on("full_brake", [=] { motor->full_brake(); });
    device.every("motor", 10ms, [=] { motor->move(); });
    return motor;
}

// For drivers with a co-processor.
inline std::shared_ptr<DcMotor> equip_dc_motor_v2(SimulatedDevice &device) {
    auto motor = equip_dc_motor(
        device,
        {
            .enabled = "get_enabled",
            .ramp =
                [&] {
                    const json motion = device.get("get_motion");
                    return std::pair<int, int>(motion["acceleration"], motion["deceleration"]);
                },
            .tells_velocity_reached = [&] { return device.get("get_velocity_reached_callback_configuration") == true; },
        });
    device.set("get_motion", {10000, 10000});
    device.set("get_pwm_frequency", 15000);
    device.on_change("get_power_statistics",
                     [=, &device] { motor->check_current(device.get("get_power_statistics")["current"]); });
    return motor;
}
