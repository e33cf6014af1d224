#pragma once

#include <vector>

#include "plugin_system/plugin_base.h"

namespace led_strip {

struct Led {
    uint8_t r = 0, g = 0, b = 0;
    uint8_t w = 0; // white, or the brightness of the others
};
using Frame = std::vector<Led>;

// Plays pictures on LEDs at the pace of their device, which tells whenever it shows a frame.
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
    // Makes the next frame of the present state and returns what sends it, which may block.
    using Render = std::function<std::function<void()>(FrameAnimator &)>;

    FrameAnimator(PluginBase &tab, Render render);

    State state() const { return state_; }
    void play(State state);                         // the first frame goes out at once if nothing was played before
    void set_state(State state) { state_ = state; } // from the next frame on
    // The device has shown one. While the last is still on its way, there is none in answer.
    void frame_shown();

    // The rainbow, each time a bit further. It repeats after so many LEDs and has so many colours.
    struct Cycle {
        int leds, hues;
    };
    Frame next_gradient(int leds, const Cycle &cycle, double value, int speed);
    // Where the dot is that goes back and forth.
    int next_dot(int leds, int speed);

private:
    PluginBase &tab_;
    const Render render_;
    State state_ = STATE_IDLE;
    std::shared_ptr<bool> sending_ = std::make_shared<bool>(false); // the outcome may get lost with the connection
    double gradient_counter_ = 0;
    int dot_counter_ = 0, dot_direction_ = 1;
};

// A saturated colour. Hue and value are between 0 and 1.
Led get_rainbow_color(double hue, double value);

} // namespace led_strip
