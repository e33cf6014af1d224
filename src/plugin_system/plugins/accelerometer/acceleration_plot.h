#pragma once

#include <cmath>

#include "plugin_system/parts/measuring_panel.h"
#include "widgets/fixed_size_label.h"

// Shows the angle between an axis and the plane of the other two, in whole degrees. If both others are 0, the label
// keeps the last angle.
inline void show_angle(QLabel *label, const QString &name, double axis, double other_1, double other_2) {
    if (other_1 == 0 && other_2 == 0)
        return;
    const double radians = std::atan(axis / std::hypot(other_1, other_2));
    label->setText(QString("%1: %2°").arg(name).arg(round_half_even(radians * 180 / M_PI)));
}

// Plots the three axes of an accelerometer, and shows the angles computed from them. For both generations.
template <class Dev>
void add_acceleration_plot(MeasuringPanel &panel, const Dev &device, int units_per_g, int decimals,
                           const std::vector<QWidget *> &more_labels = {}) {
    auto *pitch = named(new FixedSizeLabel, "Pitch");
    auto *roll = named(new FixedSizeLabel, "Roll");
    PlotOptions options{.extra_key_widgets = {pitch, roll}, .update_interval = 0.05, .y_resolution = 1.0 / units_per_g};
    options.extra_key_widgets.insert(options.extra_key_widgets.end(), more_labels.begin(), more_labels.end());
    const ValueFormatter formatter = fixed_text(decimals, " g");
    auto *plot = panel.add_plot("Acceleration [g]",
                                {{"X", Qt::red, units_per_g, formatter},
                                 {"Y", Qt::darkGreen, units_per_g, formatter},
                                 {"Z", Qt::blue, units_per_g, formatter}},
                                options);
    panel.tab.poll([device] { return device.get_acceleration(); },
                   [=](const auto &a) {
                       plot->set_value(0, a.x);
                       plot->set_value(1, a.y);
                       plot->set_value(2, a.z);
                       show_angle(pitch, "Pitch", a.x, a.y, a.z);
                       show_angle(roll, "Roll", a.y, a.x, a.z);
                   },
                   50);
}
