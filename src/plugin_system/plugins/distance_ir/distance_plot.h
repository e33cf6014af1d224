#pragma once

#include "plugin_system/parts/measuring_panel.h"
#include "widgets/fixed_size_label.h"

// Shows the distance and the analog value. For both generations of infrared distance sensors.
template <class Dev> void add_distance_plot(MeasuringPanel &panel, const Dev &device, int period_ms) {
    auto *analog_value = named(new FixedSizeLabel("Analog Value:"), "Analog Value");
    panel.plot_value([device] { return device.get_distance(); },
                     {"Distance", "Distance [cm]", 0.1, 10, plain_text(" cm")}, {.extra_key_widgets = {analog_value}},
                     period_ms);
    panel.tab.poll([device] { return device.get_analog_value(); },
                   [analog_value](qint64 value) { analog_value->setText(QString("Analog Value: %1").arg(value)); },
                   100);
}
