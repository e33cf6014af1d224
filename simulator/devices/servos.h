#pragma once

#include "simulator/devices/drivers.h"

// Servos at the outputs of their driver. While enabled, each moves to its position within its motion limits.
class Servos {
public:
    struct Motion {
        std::optional<double> velocity;    // nullopt: unlimited
        double acceleration, deceleration; // 0: unlimited
    };
    struct Driver {
        int outputs;
        int all_outputs;     // the number that stands for all
        std::string number;  // name of the field for an output's number
        std::string enabled; // getter
        std::function<Motion(int output)> get_motion;
        std::function<bool(int output)> tells_position_reached;
    };

    Servos(SimulatedDevice &device, Driver driver)
        : device_(device), driver_(std::move(driver)), servos_(size_t(driver_.outputs)) {}

    void move() {
        const double now = device_.seconds(), seconds = now - std::exchange(last_, now);
        for (int output = 0; output < driver_.outputs; ++output) {
            Travel &servo = servos_[size_t(output)];
            const double target = device_.get("get_position", output);
            if (!is_enabled(output) || servo.position == target) {
                servo.velocity = 0;
                continue;
            }
            const Motion motion = driver_.get_motion(output);
            if (!motion.velocity)
                servo = {target, 0};
            else if (!servo.go_on(target, *motion.velocity, motion.acceleration, motion.deceleration, seconds))
                continue;
            if (driver_.tells_position_reached(output))
                device_.callback("CALLBACK_POSITION_REACHED", {output, int(target)});
        }
    }

    bool is_enabled(int output) const { return device_.get(driver_.enabled, output); }
    int position(int output) const { return int(std::lround(servos_[size_t(output)].position)); }
    int velocity(int output) const { return int(std::min(std::abs(servos_[size_t(output)].velocity), 32767.0)); }
    int current(int output) const { return is_enabled(output) ? 8 + velocity(output) / 100 : 0; } // mA
    int overall_current() const {
        int sum = 0;
        for (int output = 0; output < driver_.outputs; ++output)
            sum += device_.get("get_servo_current", output).get<int>();
        return sum;
    }

private:
    SimulatedDevice &device_;
    const Driver driver_;
    std::vector<Travel> servos_;
    double last_ = 0;
};

// setters contains each setter that accepts all_outputs, with its getter.
inline std::shared_ptr<Servos> equip_servos(SimulatedDevice &device, const Servos::Driver &driver,
                                            const std::vector<std::pair<std::string, std::string>> &setters) {
    auto servos = std::make_shared<Servos>(device, driver);
    device.set("get_degree", {-9000, 9000});
    device.set("get_pulse_width", {1000, 2000});
    device.set("get_period", 19500);
    device.live("get_current_position", [=](int output) { return servos->position(output); });
    device.live("get_current_velocity", [=](int output) { return servos->velocity(output); });
    device.live("get_servo_current", [=](int output) { return servos->current(output); });
    device.live("get_overall_current", [=] { return servos->overall_current(); });
    device.every("servos", 20ms, [=] { servos->move(); });
    for (const auto &[setter, getter] : setters) {
        device.on(setter, [=, &device, getter = getter](const json &arguments) {
            if ((arguments.is_object() ? arguments[driver.number] : arguments) == driver.all_outputs)
                device.store(getter, device.get(getter, driver.all_outputs));
        });
    }
    return servos;
}
