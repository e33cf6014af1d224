#pragma once

#include "plugin_system/parts/measuring_panel.h"

// altitude_text(2) formats 123.45 as "123.45 m (405.02 ft)".
inline ValueFormatter altitude_text(int decimals) {
    constexpr double METERS_PER_FOOT = 0.3048;
    return [decimals](double meters) {
        return QString("%1 m (%2 ft)").arg(fixed(meters, decimals), fixed(meters / METERS_PER_FOOT, decimals));
    };
}

inline QString temperature_text(int hundredths) {
    return fixed(hundredths / 100.0, 2) + " °C";
}

inline const Quantity AIR_PRESSURE{"Air Pressure", "Air Pressure [hPa]", 0.001, 1000, fixed_text(3, " hPa (QFE)")};

struct BarometerModel {
    int units_per_meter, altitude_decimals;
    int period_ms;
    DecimalSpinBox::Range reference;
    Control temperature;
};

// Adds the plots and, below them, a row with the reference air pressure.
template <class Dev> void build_barometer(MeasuringPanel &panel, const Dev &device, const BarometerModel &model) {
    auto *clear = named(new QPushButton("Clear Graphs"));
    panel.plot_value([device] { return device.get_air_pressure(); }, AIR_PRESSURE, {.clear_button = clear},
                     model.period_ms);
    panel.plot_value([device] { return device.get_altitude(); },
                     {"Altitude", "Altitude [m]", 1.0 / model.units_per_meter, model.units_per_meter,
                      altitude_text(model.altitude_decimals), Qt::darkGreen},
                     {.clear_button = clear}, model.period_ms);

    auto *reference =
        panel.add_settings(access(device, &Dev::get_reference_air_pressure, &Dev::set_reference_air_pressure));
    reference->add("Reference Air Pressure [hPa]:", new DecimalSpinBox(model.reference, 1000));
    panel.add_control(button("Use Current", [&tab = panel.tab, device, reference] {
        tab.queue(
            [device] {
                device.set_reference_air_pressure(0);
                return device.get_reference_air_pressure();
            },
            [reference](int pressure) { reference->show_values(pressure); });
    }));
    panel.add_control(model.temperature);
    panel.add_control(clear);
}
