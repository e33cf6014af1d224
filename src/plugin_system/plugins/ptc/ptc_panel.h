#pragma once

#include "plugin_system/parts/quantities.h"
#include "widgets/fixed_size_label.h"
#include "widgets/readable_color.h"

// Builds the tab of a module for platinum resistance thermometers.
template <class Dev> void build_ptc(MeasuringPanel &panel, const Dev &device) {
    const QString text = "Sensor is <font color=\"%1\">%2</font>";
    const QString connected_text = text.arg(readable_name("green"), "connected");
    const QString disconnected_text = text.arg(readable_name("red"), "not connected");
    auto *sensor = named(new FixedSizeLabel(connected_text), "Sensor");
    sensor->reserve({disconnected_text});
    panel.plot_value([device] { return device.get_temperature(); }, TEMPERATURE, {.extra_key_widgets = {sensor}});
    panel.tab.read_every(
        1000, [device] { return device.is_sensor_connected(); },
        [=](bool connected) { sensor->setText(connected ? connected_text : disconnected_text); });

    // The filter is read before the wire mode, although its control comes after it.
    const SettingsOptions options{.write_back = WriteBack::changed, .on_failure = OnFailure::count};
    auto *filter =
        panel.add_settings(access(device, &Dev::get_noise_rejection_filter, &Dev::set_noise_rejection_filter), options);
    panel.add_settings(access(device, &Dev::get_wire_mode, &Dev::set_wire_mode), options)
        ->add("Wire Type:", choice({"2-Wire", "3-Wire", "4-Wire"}, Dev::WIRE_MODE_2));
    filter->add("Noise Rejection Filter:", choice({"50 Hz", "60 Hz"}));
}
