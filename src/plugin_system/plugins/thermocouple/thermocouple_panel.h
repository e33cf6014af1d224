#pragma once

#include "plugin_system/parts/measuring_panel.h"
#include "widgets/readable_color.h"

template <class Dev> void build_thermocouple(MeasuringPanel &panel, const Dev &device) {
    auto *errors = named(new QLabel("Current Errors: None"), "Current Errors");
    errors->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    panel.plot_value([device] { return device.get_temperature(); },
                     {"Temperature", "Temperature [°C]", 0.01, 100, fixed_text(2, " °C")},
                     {.extra_key_widgets = {errors}});

    using Configuration = typename Dev::Configuration;
    panel.add_settings(access(device, &Dev::get_configuration, &Dev::set_configuration))
        ->add("Averaging:", &Configuration::averaging,
              choice_of_values({{"1", 1}, {"2", 2}, {"4", 4}, {"8", 8}, {"16", 16}}))
        ->add("Thermocouple Type:", &Configuration::thermocouple_type,
              choice({"B", "E", "J", "K", "N", "R", "S", "T", "Gain 8", "Gain 32"}))
        ->add("Noise Rejection Filter:", &Configuration::filter, choice({"50 Hz", "60 Hz"}));

    const auto show_errors = [errors](bool over_under, bool open_circuit) {
        QStringList found;
        if (over_under)
            found += "Over/Under Voltage";
        if (open_circuit)
            found += "Open Circuit\n(defective thermocouple or nothing connected)";
        set_text_color(errors, found.isEmpty() ? "" : "red");
        errors->setText("Current Errors: " + (found.isEmpty() ? "None" : found.join(" and ")));
    };
    read_at_start(
        panel.tab, [device] { return device.get_error_state(); },
        [show_errors](const auto &state) { show_errors(state.over_under, state.open_circuit); });
    panel.tab.on_callback(Dev::CALLBACK_ERROR_STATE, show_errors);
}
