#pragma once

#include "plugin_system/parts/measuring_panel.h"
#include "widgets/fixed_size_label.h"
#include "widgets/readable_color.h"

// Shows the currents of two sensors and whether these are connected, and adds the setting for the sample rate.
template <class Dev> void build_current_loops(MeasuringPanel &panel, const Dev &device, const QString &channel_name) {
    constexpr int CONNECTED_FROM = 3'900'000; // nA; a connected sensor delivers at least 4 mA
    const auto state_text = [](const QString &name, bool connected) {
        return QString("%1 is <font color=\"%2\">%3</font>")
            .arg(name, readable_name(connected ? "green" : "red"),
                 connected ? "connected (&gt;= 3.9 mA)" : "not connected (&lt; 3.9 mA)");
    };
    const QStringList names = {channel_name + " 0", channel_name + " 1"};
    const auto curve = [&](int channel, const QColor &color) -> ValuePlot::Curve {
        return {names[channel], color, 1'000'000, fixed_text(3, " mA")};
    };
    auto *states = new QWidget;
    ValuePlot *plot = panel.add_plot("Current [mA]", {curve(0, Qt::red), curve(1, Qt::blue)},
                                     {.extra_key_widgets = {states}, .y_resolution = 0.001});

    auto *state_rows = new QVBoxLayout(states);
    state_rows->setContentsMargins(0, 0, 0, 0);
    state_rows->setSpacing(0);
    for (int channel = 0; channel < names.size(); ++channel) {
        const QString name = names[channel];
        auto *state = new FixedSizeLabel(state_text(name, false));
        state_rows->addWidget(state);
        panel.tab.poll([device, channel] { return device.get_current(channel); },
                       [=](int nanoamperes) {
                           plot->set_value(channel, nanoamperes);
                           state->setText(state_text(name, nanoamperes >= CONNECTED_FROM));
                       },
                       100);
    }

    panel
        .add_settings(access(device, &Dev::get_sample_rate, &Dev::set_sample_rate),
                      {.write_back = WriteBack::changed, .on_failure = OnFailure::count})
        ->add("Sample Rate:", choice({"240 Hz", "60 Hz", "15 Hz", "4 Hz"}));
}
