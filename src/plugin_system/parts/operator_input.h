#pragma once

#include "plugin_system/parts/measuring_panel.h"

// What the tabs of the devices share that people push, turn and press.

// Hands are quick: so often is their position polled and plotted.
constexpr int HAND_PERIOD_MS = 25;
inline const PlotOptions HAND_PLOT = {.update_interval = 0.025, .y_resolution = 1};

// Beside the plot a picture of the device, and below it what can be done there.
inline void add_picture(MeasuringPanel &panel, QWidget *picture, const Control &action) {
    auto *column = new QWidget;
    auto *layout = new QVBoxLayout(column);
    layout->addStretch();
    layout->addWidget(picture, 0, Qt::AlignHCenter);
    layout->addWidget(action.widget);
    layout->addStretch();
    panel.add_beside_plots(column);
}

// Shows in the picture whether the device's button is pressed.
template <class Dev, class Picture> void follow_button(PluginBase &tab, Picture *picture) {
    tab.on_callback(Dev::CALLBACK_PRESSED, [picture] { picture->set_pressed(true); });
    tab.on_callback(Dev::CALLBACK_RELEASED, [picture] { picture->set_pressed(false); });
}
