#include "widgets/speedo_meter.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

SpeedoMeter::SpeedoMeter(std::vector<Scale> scales, QString forward, QString backward)
    : scales_(std::move(scales)), forward_(std::move(forward)), backward_(std::move(backward)) {
    set_total_angle(280);
    set_scale_arc_visible(false);
    set_knob_style(STYLE_NEEDLE);
    set_dynamic_resize_enabled(true);
    setAccessibleName("Current Velocity");
    set_minimum_radius(60);
}

void SpeedoMeter::set_velocity(int velocity) {
    const int magnitude = std::abs(velocity);
    const auto scale =
        std::ranges::find_if(scales_, [magnitude](const Scale &scale) { return magnitude <= scale.maximum; });
    show_scale(scale == scales_.end() ? scales_.back() : *scale);
    set_value(magnitude);

    const QString title = velocity == 0 ? "Standstill" : velocity > 0 ? forward_ : backward_;
    set_title_text(title);
    setAccessibleDescription(title);
}

void SpeedoMeter::set_minimum_radius(int pixels) {
    set_knob_radius(pixels);
    scale_ = nullptr;
    room_ = {};
    for (const Scale &scale : scales_)
        show_scale(scale);
    set_velocity(0);
}

void SpeedoMeter::show_scale(const Scale &scale) {
    if (std::exchange(scale_, &scale) == &scale)
        return;
    set_range(0, scale.maximum);
    set_scale(scale.step, 2);
    room_ = room_.expandedTo(minimumSize());
    setMinimumSize(room_);
}
