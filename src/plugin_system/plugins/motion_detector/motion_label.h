#pragma once

#include "plugin_system/parts/control_rows.h"
#include "widgets/readable_color.h"

// Shows whether motion is detected. Also updated while another tab is shown.
template <class Dev> void add_motion_label(ControlRows &panel, const Dev &device) {
    auto *label = named(new QLabel, "Motion");
    label->setAlignment(Qt::AlignCenter);
    panel.add_row(label);

    const auto show = [label](int motion) {
        if (motion == Dev::MOTION_DETECTED)
            label->setText(QString("<font color='%1'>Motion Detected</font>").arg(readable_name("red")));
        else if (motion == Dev::MOTION_NOT_DETECTED)
            label->setText("No Motion Detected");
    };
    show(Dev::MOTION_NOT_DETECTED);
    read_at_start(panel.tab, [device] { return device.get_motion_detected(); }, show);
    panel.tab.on_callback(Dev::CALLBACK_MOTION_DETECTED, [show] { show(Dev::MOTION_DETECTED); });
    panel.tab.on_callback(Dev::CALLBACK_DETECTION_CYCLE_ENDED, [show] { show(Dev::MOTION_NOT_DETECTED); });
}
