#pragma once

#include "plugin_system/measuring_panel.h"

template <class Dev> void build_thermocouple(MeasuringPanel &panel, const Dev &device) {
    auto *errors = named(new QLabel("Current Errors: None"), "Current Errors");
    errors->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    panel.plot_value([device] { return device.get_temperature(); },
                     {"Temperature", "Temperature [°C]", 0.01, 100, fixed_text(2, " °C")},
                     {.extra_key_widgets = {errors}});

    panel.add_settings(
        {choice_of_values("Averaging:", {{"1", 1}, {"2", 2}, {"4", 4}, {"8", 8}, {"16", 16}}),
         choice("Thermocouple Type:", {"B", "E", "J", "K", "N", "R", "S", "T", "Gain 8", "Gain 32"}),
         choice("Noise Rejection Filter:", {"50 Hz", "60 Hz"})},
        [device] {
            const auto c = device.get_configuration();
            return Values{c.averaging, c.thermocouple_type, c.filter};
        },
        [device](const Values &v) { device.set_configuration(v[0], v[1], v[2]); });

    const auto show_errors = [errors](bool over_under, bool open_circuit) {
        QStringList found;
        if (over_under)
            found += "Over/Under Voltage";
        if (open_circuit)
            found += "Open Circuit\n(defective thermocouple or nothing connected)";
        errors->setStyleSheet(found.isEmpty() ? "" : "QLabel { color : red }");
        errors->setText("Current Errors: " + (found.isEmpty() ? "None" : found.join(" and ")));
    };
    panel.read_at_start([device] { return device.get_error_state(); },
                        [show_errors](const auto &state) { show_errors(state.over_under, state.open_circuit); });
    panel.tab.on_callback(Dev::CALLBACK_ERROR_STATE, show_errors);
}
