#pragma once

#include "plugin_system/quantities.h"
#include "widgets/fixed_size_label.h"

// Reads a platinum resistance thermometer.
template <class Dev> void build_ptc(MeasuringPanel &panel, const Dev &device) {
    const QString connected_text = "Sensor is <font color=\"green\">connected</font>";
    const QString disconnected_text = "Sensor is <font color=\"red\">not connected</font>";
    auto *sensor = named(new FixedSizeLabel(connected_text), "Sensor");
    sensor->reserve({disconnected_text});
    panel.plot_value([device] { return device.get_temperature(); }, TEMPERATURE, {.extra_key_widgets = {sensor}});
    panel.tab.read_every(
        1000, [device] { return device.is_sensor_connected(); },
        [=](bool connected) { sensor->setText(connected ? connected_text : disconnected_text); });

    const Control wire_type = choice("Wire Type:", {"2-Wire", "3-Wire", "4-Wire"}, Dev::WIRE_MODE_2);
    const Control filter = choice("Noise Rejection Filter:", {"50 Hz", "60 Hz"});
    panel.add_control(wire_type);
    panel.add_control(filter);
    const SettingsOptions options{.echo = Echo::on_change, .in_background = true};
    new SettingsGroup(
        panel.tab, {filter}, [device] { return Values{device.get_noise_rejection_filter()}; },
        [device](const Values &v) { device.set_noise_rejection_filter(v[0]); }, options);
    new SettingsGroup(
        panel.tab, {wire_type}, [device] { return Values{device.get_wire_mode()}; },
        [device](const Values &v) { device.set_wire_mode(v[0]); }, options);
}
