#include "plugin_system/plugins/servo/servo_demo.h"

#include "core/job.h"

namespace servo {

constexpr int MAXIMUM = 65535; // velocity and acceleration without limit

ServoDemo::ServoDemo(PluginBase &tab, const QuorbServo &device) : QObject(&tab), device_(device) {}

ServoDemo::Step ServoDemo::make_step(int number, QRandomGenerator &random) {
    const auto move_all = [](const Move &move, int pause_ms) {
        return Step{std::vector<Move>(OUTPUTS, move), pause_ms};
    };
    constexpr int SWEEP = 2, SWEEP_STEPS = 19;
    if (number < SWEEP)
        return move_all({MAXIMUM, MAXIMUM, number == 0 ? 9000 : -9000}, 2000);
    if (number < SWEEP + SWEEP_STEPS) {
        const int i = number - SWEEP, last = SWEEP_STEPS - 1;
        return move_all({MAXIMUM, MAXIMUM * i / last, -9000 + 1000 * i}, i == last ? 1100 : 100);
    }
    if (number == SWEEP + SWEEP_STEPS)
        return move_all({100, MAXIMUM, -9000}, 3000);

    Step step{{}, 3000};
    for (int output = 0; output < OUTPUTS; ++output)
        step.moves.push_back({.acceleration = random.bounded(MAXIMUM + 1),
                              .velocity = random.bounded(MAXIMUM + 1),
                              .position = random.bounded(-9000, 9001),
                              .enabled = random.bounded(2) == 1});
    return step;
}

void ServoDemo::set_running(bool running) {
    *running_ = running;
    next_step();
}

void ServoDemo::next_step() {
    if (!*running_ || std::exchange(in_step_, true))
        return;
    const Step step = make_step(step_, random_);
    step_ = (step_ + 1) % STEPS;
    const auto move = [device = device_, running = running_, moves = step.moves] {
        for (int output = 0; output < OUTPUTS && *running; ++output) {
            const Move &move = moves[size_t(output)];
            try {
                move.enabled ? device.enable(output) : device.disable(output);
                device.set_acceleration(output, move.acceleration);
                device.set_velocity(output, move.velocity);
                device.set_position(output, move.position);
            } catch (const Error &) { // the other servos move all the same
            }
        }
    };
    run_job(this, move, [this, pause_ms = step.pause_ms] {
        QTimer::singleShot(pause_ms, this, [this] {
            in_step_ = false;
            next_step();
        });
    });
}

} // namespace servo
