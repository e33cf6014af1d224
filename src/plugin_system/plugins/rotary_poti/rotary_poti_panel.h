#pragma once

#include "plugin_system/parts/operator_input.h"
#include "widgets/knob_widget.h"

namespace rotary_poti {

template <class Dev> void build_rotary_poti(MeasuringPanel &panel, const Dev &device) {
    auto *dial = new KnobWidget;
    dial->set_total_angle(300);
    dial->set_range(-150, 150);
    dial->set_scale(30, 3);
    dial->set_knob_radius(25);
    panel.plot_value([device] { return device.get_position(); }, {"Position", "Position", 1}, HAND_PLOT, HAND_PERIOD_MS,
                     [dial](qint64 degrees) { dial->set_value(double(degrees)); });
    panel.add_beside_plots(dial);
}

} // namespace rotary_poti
