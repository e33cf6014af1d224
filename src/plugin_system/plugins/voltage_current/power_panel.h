#pragma once

#include "plugin_system/parts/measuring_panel.h"

struct PowerButtons {
    QString save_configuration, clear;
};

// Plots voltage, current and power, and adds their settings. more_buttons stand beside the one that clears the plots.
template <class Dev>
void build_power_meter(MeasuringPanel &panel, const Dev &device, const PowerButtons &texts,
                       const QList<QWidget *> &more_buttons = {}) {
    auto *clear = named(new QPushButton(texts.clear));
    const auto plot = [&](const QString &name, const QString &unit, const QColor &color, ValueFormatter formatter,
                          auto getter) {
        panel.plot_value([device, getter] { return std::invoke(getter, device); },
                         {name, QString("%1 [%2]").arg(name, unit), 0.001, 1000, std::move(formatter), color},
                         {.clear_button = clear});
    };
    plot("Voltage", "V", Qt::red, format_voltage, &Dev::get_voltage);
    plot("Current", "A", Qt::blue, format_current, &Dev::get_current);
    plot("Power", "W", Qt::darkGreen, format_power, &Dev::get_power);

    const auto conversion_time = [] {
        return choice({"140µs", "204µs", "332µs", "588µs", "1.1ms", "2.116ms", "4.156ms", "8.244ms"});
    };
    using Configuration = typename Dev::Configuration;
    auto *configuration = panel.add_settings(access(device, &Dev::get_configuration, &Dev::set_configuration),
                                             {.when = WriteWhen::saved});
    configuration->add("Averaging Length:", &Configuration::averaging,
                       choice({"1", "4", "16", "64", "128", "256", "512", "1024"}));
    for (QWidget *button : more_buttons)
        panel.add_control(button);
    panel.add_control(clear);
    panel.next_control_row();
    configuration->add("Voltage Conversion Time:", &Configuration::voltage_conversion_time, conversion_time())
        ->add("Current Conversion Time:", &Configuration::current_conversion_time, conversion_time());
    panel.add_control(configuration->save_button(texts.save_configuration));
}
