#pragma once

#include "plugin_system/parts/measuring_panel.h"

// Shared by the sensors for 12.5 A and 25 A.
template <class Dev> void build_current(MeasuringPanel &panel, const Dev &device) {
    auto *over_current = named(new QLabel("Over Current: No"), "Over Current");
    panel.plot_value([device] { return device.get_current(); }, {"Current", "Current [A]", 0.001, 1000, format_current},
                     {.extra_key_widgets = {over_current}});
    panel.tab.on_callback(Dev::CALLBACK_OVER_CURRENT, [over_current] { over_current->setText("Over Current: Yes"); });
    panel.add_control(button("Calibrate Zero", panel.tab.queued([device] { device.calibrate(); }, OnFailure::ignore)));
}
