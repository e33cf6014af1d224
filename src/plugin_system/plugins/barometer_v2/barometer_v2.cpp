#include "bindings/quorblet_barometer_v2.h"
#include "plugin_system/parts/calibration_dialog.h"
#include "plugin_system/plugins/barometer/barometer_panel.h"
#include "widgets/fixed_size_label.h"

namespace barometer_v2 {

using Dev = QuorbletBarometerV2;

constexpr int STANDARD_PRESSURE = 1'013'250; // 1/1000 hPa
const DecimalSpinBox::Range MEASURABLE{260, 1260, 3, 1, {}};

static TabDialog *make_calibration(PluginBase &tab, const Dev &device) {
    auto *dialog = new CalibrationDialog(tab, "Barometer 2.0 Calibration", Dev::FUNCTION_SET_CALIBRATION);
    const auto show_live = [&](const QString &name, auto getter, std::function<QString(int)> text) {
        QLabel *label = dialog->add_value(name);
        dialog->poll([device, getter] { return std::invoke(getter, device); },
                     [=](int value) { label->setText(text(value)); }, 100);
    };
    show_live("Air Pressure:", &Dev::get_air_pressure,
              [](int pressure) { return AIR_PRESSURE.formatter(pressure / 1000.0); });
    show_live("Altitude:", &Dev::get_altitude,
              [text = altitude_text(3)](int altitude) { return text(altitude / 1000.0); });
    show_live("Temperature:", &Dev::get_temperature, temperature_text);

    dialog->add_text("<b>Step 1:</b> To recalibrate the Quorblet you have to remove the old<br>calibration.");
    dialog->add_step("Remove Old Calibration", [=] { dialog->write([device] { device.set_calibration(0, 0); }); });

    dialog->add_text("<b>Step 2:</b> Air pressure calibration."
                     "<p>A) Measure the air pressure with a precise barometer.</p>"
                     "<p>B) Enter the measured air pressure below in hPa.</p>"
                     "<p>C) Click \"Calibrate Air Pressure\". </p>");
    DecimalSpinBox::Range range = MEASURABLE;
    range.suffix = " hPa";
    auto *actual = new DecimalSpinBox(range, 1000);
    dialog->add_input("Actual Air Pressure:", actual);
    // Reads the pressure on the click: an earlier one might still be corrected by the calibration that was removed.
    dialog->add_step("Calibrate Air Pressure", [=] {
        dialog->write(
            [device, actual = actual->device_value()] { device.set_calibration(device.get_air_pressure(), actual); });
    });
    dialog->add_close_button();

    QObject::connect(dialog, &TabDialog::opened, actual, [actual] { actual->set_device_value(STANDARD_PRESSURE); });
    dialog->read_back([device] { return device.get_calibration(); },
                      [actual](const Dev::Calibration &calibration) {
                          const bool is_calibrated = calibration != Dev::Calibration{};
                          actual->set_device_value(is_calibrated ? calibration.actual_air_pressure : STANDARD_PRESSURE);
                      });
    return dialog;
}

static void build(MeasuringPanel &panel, const Dev &device) {
    auto *temperature = new FixedSizeLabel("-");
    build_barometer(panel, device, {1000, 3, 50, MEASURABLE, {"Temperature:", temperature}});
    panel.tab.poll([device] { return device.get_temperature(); },
                   [temperature](int value) { temperature->setText(temperature_text(value)); }, 100);

    panel.next_control_row();
    using Averages = Dev::MovingAverageConfiguration;
    panel.add_settings(access(device, &Dev::get_moving_average_configuration, &Dev::set_moving_average_configuration))
        ->add("Air Pressure Moving Average Length:", &Averages::moving_average_length_air_pressure,
              number(1, 1000, 100))
        ->add("Temperature Moving Average Length:", &Averages::moving_average_length_temperature, number(1, 1000, 100));

    panel.next_control_row();
    using Configuration = Dev::SensorConfiguration;
    panel
        .add_settings(access(device, &Dev::get_sensor_configuration, &Dev::set_sensor_configuration),
                      {.write_back = WriteBack::each_change})
        ->add("Data Rate:", &Configuration::data_rate, choice({"Off", "1 Hz", "10 Hz", "25 Hz", "50 Hz", "75 Hz"}))
        ->add("Air Pressure Low Pass Filter:", &Configuration::air_pressure_low_pass_filter,
              choice({"Off", "1/9th", "1/20th"}));
    panel.add_control(
        make_dialog_button("Calibration...", [&tab = panel.tab, device] { return make_calibration(tab, device); }));
}

static const RegisterTab<MeasuringTab<Dev, build>> registered{"barometer_v2"};

} // namespace barometer_v2
