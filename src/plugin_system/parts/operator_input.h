#pragma once

#include "plugin_system/parts/measuring_panel.h"

// Shared by the tabs of devices that are operated by hand, such as joysticks.

// Hands move quickly, so their position is polled and plotted more often than other values.
constexpr int HAND_PERIOD_MS = 25;
inline const PlotOptions HAND_PLOT = {.update_interval = 0.025, .y_resolution = 1};

// Adds a picture of the device beside the plot, and a control below the picture.
inline void add_picture(MeasuringPanel &panel, QWidget *picture, QWidget *action) {
    auto *column = new QWidget;
    auto *layout = new QVBoxLayout(column);
    layout->addStretch();
    layout->addWidget(picture, 0, Qt::AlignHCenter);
    layout->addWidget(action);
    layout->addStretch();
    panel.add_beside_plots(column);
}

// Shows in the picture whether the device's button is pressed.
template <class Dev, class Picture> void follow_button(PluginBase &tab, Picture *picture) {
    tab.on_callback(Dev::CALLBACK_PRESSED, [picture] { picture->set_pressed(true); });
    tab.on_callback(Dev::CALLBACK_RELEASED, [picture] { picture->set_pressed(false); });
}
