#pragma once

#include <vector>

#include "plugin_system/plugin_base.h"

namespace led_strip {

struct Led {
    uint8_t r = 0, g = 0, b = 0;
    uint8_t w = 0; // white, or the brightness of the other channels
};
using Frame = std::vector<Led>;

// Plays animations on LEDs. The device sets the pace: it reports each frame that it shows, then gets the next one.
class FrameAnimator : public QObject {
public:
    enum State {
        STATE_IDLE,
        STATE_COLOR_SINGLE,
        STATE_COLOR_BLACK,
        STATE_COLOR_GRADIENT,
        STATE_COLOR_DOT,
        STATE_COLOR_SCRIBBLE,
    };
    // Renders the next frame for the present state. Returns a function that sends it, which may block.
    using Render = std::function<std::function<void()>(FrameAnimator &)>;

    FrameAnimator(PluginBase &tab, Render render);

    State state() const { return state_; }
    void play(State state);                         // if nothing was played before, sends the first frame at once
    void set_state(State state) { state_ = state; } // from the next frame on
    // To be called when the device has shown a frame. Sends the next one, unless the last one is still being sent.
    void frame_shown();

    // A rainbow that moves with each call of next_gradient(): the number of LEDs after which it repeats, and the number
    // of its colours.
    struct Cycle {
        int leds, hues;
    };
    Frame next_gradient(int leds, const Cycle &cycle, double value, int speed);
    // Returns the position of a dot that moves back and forth.
    int next_dot(int leds, int speed);

private:
    PluginBase &tab_;
    const Render render_;
    State state_ = STATE_IDLE;
    std::shared_ptr<bool> sending_ = std::make_shared<bool>(false); // new at each start, since a result may get lost
    double gradient_counter_ = 0;
    int dot_counter_ = 0, dot_direction_ = 1;
};

// Returns a saturated colour. hue and value are between 0 and 1.
Led get_rainbow_color(double hue, double value);

} // namespace led_strip
