#pragma once

#include <vector>

#include <QRandomGenerator>

#include "bindings/quorb_servo.h"
#include "plugin_system/plugin_base.h"

namespace servo {

// Moves all servos of a driver as a demonstration: from end to end, in steps that get faster, slowly, and at random.
// Then starts again.
class ServoDemo : public QObject {
public:
    struct Move {
        int acceleration, velocity, position;
        bool enabled = true;
    };
    struct Step {
        std::vector<Move> moves; // one for each output
        int pause_ms;            // until the next step
    };

    static constexpr int OUTPUTS = 7, STEPS = 23;

    ServoDemo(PluginBase &tab, const QuorbServo &device);

    void set_running(bool running); // continues where it was stopped
    bool is_running() const { return *running_; }

    static Step make_step(int number, QRandomGenerator &random);

private:
    void next_step();

    const QuorbServo device_;
    QRandomGenerator random_ = QRandomGenerator::securelySeeded();
    const std::shared_ptr<std::atomic<bool>> running_ = std::make_shared<std::atomic<bool>>(false);
    bool in_step_ = false;
    int step_ = 0;
};

} // namespace servo
