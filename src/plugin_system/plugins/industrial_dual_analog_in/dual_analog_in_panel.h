#pragma once

#include "plugin_system/parts/measuring_panel.h"
#include "plugin_system/plugins/industrial_dual_analog_in/calibration.h"

constexpr double MILLIVOLTS_PER_COUNT = 244.0 / 44983;

// Shows both voltages, and adds the settings of all generations, which have the same converter.
template <class Dev>
void build_dual_analog_in(MeasuringPanel &panel, const Dev &device, const SettingsOptions &sample_rate_options,
                          double millivolts_per_count = MILLIVOLTS_PER_COUNT) {
    ValuePlot *plot = panel.add_plot(
        "Voltage [V]", {{"Channel 0", Qt::red, 1000, format_voltage}, {"Channel 1", Qt::blue, 1000, format_voltage}},
        {.y_resolution = 0.001});
    for (int channel = 0; channel < 2; ++channel)
        panel.tab.poll([device, channel] { return device.get_voltage(channel); },
                       [plot, channel](int millivolts) { plot->set_value(channel, millivolts); }, 100);

    panel.add_settings(access(device, &Dev::get_sample_rate, &Dev::set_sample_rate), sample_rate_options)
        ->add("Sample Rate:", choice({"976 Hz", "488 Hz", "244 Hz", "122 Hz", "61 Hz", "4 Hz", "2 Hz", "1 Hz"}));

    const AdcDevice adc{
        [device] { return device.get_adc_values(); },
        {[device]() -> AdcRegisters {
             const auto [offset, gain] = device.get_calibration();
             return {offset, gain};
         },
         [device](const AdcRegisters &registers) { device.set_calibration(registers.offset, registers.gain); }},
        Dev::FUNCTION_SET_CALIBRATION,
        millivolts_per_count};
    panel.add_control(
        make_dialog_button("Calibration...", [&tab = panel.tab, adc] { return make_adc_calibration(tab, adc); }));
}
