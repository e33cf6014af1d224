#include "plugin_system/plugins/led_strip/frame_animator.h"

#include <cmath>

#include "core/numbers.h"

namespace led_strip {

FrameAnimator::FrameAnimator(PluginBase &tab, Render render) : QObject(&tab), tab_(tab), render_(std::move(render)) {
    connect(&tab, &PluginBase::started, this, [this] { sending_ = std::make_shared<bool>(false); });
}

void FrameAnimator::play(State state) {
    if (state == STATE_COLOR_DOT) {
        dot_counter_ = 0;
        dot_direction_ = 1;
    }
    if (std::exchange(state_, state) == STATE_IDLE)
        frame_shown();
}

void FrameAnimator::frame_shown() {
    if (state_ == STATE_IDLE || *sending_ || !tab_.is_started())
        return;
    *sending_ = true;
    tab_.queue_frame(this, render_(*this), [sending = sending_] { *sending = false; });
}

Frame FrameAnimator::next_gradient(int leds, const Cycle &cycle, double value, int speed) {
    gradient_counter_ += cycle.leds * speed / 100.0 / 4;
    const auto moved = qint64(std::floor(gradient_counter_));
    Frame frame;
    for (int i = 0; i < leds; ++i) {
        const qint64 hue = floor_mod<qint64>(moved - 1 - i, cycle.leds);
        frame.push_back(get_rainbow_color(double(hue) / cycle.hues, value));
    }
    return frame;
}

int FrameAnimator::next_dot(int leds, int speed) {
    const int dot = dot_counter_ % leds;
    dot_counter_ = dot + dot_direction_ * speed;
    if (dot_counter_ >= leds) {
        dot_direction_ = -1;
        dot_counter_ = leds - 1;
    } else if (dot_counter_ < 0) {
        dot_direction_ = 1;
        dot_counter_ = 0;
    }
    return dot;
}

Led get_rainbow_color(double hue, double value) {
    const int sector = int(hue * 6);
    const double part = hue * 6 - sector;
    const auto channel = [value](double missing) { return uint8_t(value * (1 - missing) * 255); };
    const uint8_t full = channel(0), none = channel(1), falling = channel(part), rising = channel(1 - part);
    switch (sector % 6) {
    case 0:
        return {full, rising, none};
    case 1:
        return {falling, full, none};
    case 2:
        return {none, full, rising};
    case 3:
        return {none, falling, full};
    case 4:
        return {rising, none, full};
    default:
        return {full, none, falling};
    }
}

} // namespace led_strip
