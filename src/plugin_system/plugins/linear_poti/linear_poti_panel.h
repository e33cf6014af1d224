#pragma once

#include "plugin_system/parts/operator_input.h"

namespace linear_poti {

// Shows the position as a curve and, in the legend, as a slider like the one on the device.
template <class Dev> QSlider *plot_slide(MeasuringPanel &panel, const Dev &device, const QString &title) {
    auto *slide = named(new QSlider(Qt::Horizontal), "Position");
    slide->setRange(0, 100);
    slide->setMinimumWidth(200);
    slide->setFocusPolicy(Qt::NoFocus);
    slide->setAttribute(Qt::WA_TransparentForMouseEvents); // only the device's slider can be moved

    PlotOptions options = HAND_PLOT;
    options.extra_key_widgets = {slide};
    panel.plot_value([device] { return device.get_position(); }, {title, "Position", 1}, options, HAND_PERIOD_MS,
                     [slide](qint64 position) { slide->setValue(int(position)); });
    return slide;
}

template <class Dev> void build_linear_poti(MeasuringPanel &panel, const Dev &device) {
    plot_slide(panel, device, "Position");
}

} // namespace linear_poti
