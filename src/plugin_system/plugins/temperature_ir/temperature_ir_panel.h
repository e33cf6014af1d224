#pragma once

#include "plugin_system/parts/measuring_panel.h"

template <class Dev> void build_temperature_ir(MeasuringPanel &panel, const Dev &device) {
    auto *plot = panel.add_plot(
        "Temperature [°C]", {{"Ambient", Qt::blue, 10, plain_text(" °C")}, {"Object", Qt::red, 10, plain_text(" °C")}},
        {.y_resolution = 0.1});
    panel.tab.poll([device] { return device.get_ambient_temperature(); },
                   [plot](qint64 temperature) { plot->set_value(0, temperature); }, 250);
    panel.tab.poll([device] { return device.get_object_temperature(); },
                   [plot](qint64 temperature) { plot->set_value(1, temperature); }, 250);

    // In units of 1/65535.
    panel.add_settings(access(device, &Dev::get_emissivity, &Dev::set_emissivity))
        ->add("Emissivity:", number(6553, 65535, 65535));
    panel.center_controls();
}
