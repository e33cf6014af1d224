#include "bindings/quorblet_analog_in_v3.h"
#include "plugin_system/parts/calibration_dialog.h"
#include "plugin_system/parts/quantities.h"

namespace analog_in_v3 {

using Dev = QuorbletAnalogInV3;

// The module reports (measured + offset) * multiplier / divisor.
static TabDialog *make_calibration(PluginBase &tab, const Dev &device) {
    static const QString NOT_IN_RANGE = "Calibration values are not in range.";
    auto *dialog = new CalibrationDialog(tab, "Analog In Quorblet 3.0 Calibration", Dev::FUNCTION_SET_CALIBRATION);
    dialog->resize(440, 480);

    dialog
        ->add_text("Step 1: To recalibrate the Quorblet you have to remove the old calibration and then calibrate the "
                   "offset first and gain second. For best result use highest oversampling during calibration.")
        ->setWordWrap(true);
    dialog->add_step("Remove Old Calibration", [=] { dialog->write([device] { device.set_calibration(0, 1, 1); }); });

    // Reads the voltage on the click: an earlier one might still be corrected by the calibration that was removed.
    dialog->add_text("Step 2: To calibrate offset connect VIN to GND and press \"Calibrate Offset\".")
        ->setWordWrap(true);
    dialog->add_step("Calibrate Offset", [=] {
        dialog->write([device]() -> QString {
            const int offset = -device.get_voltage();
            if (offset < std::numeric_limits<int16_t>::min())
                return NOT_IN_RANGE;
            device.set_calibration(offset, 1, 1);
            return {};
        });
    });

    dialog
        ->add_text("Step 3: To calibrate gain apply a known voltage to VIN. Enter the known correct voltage below and "
                   "press \"Calibrate Gain\".")
        ->setWordWrap(true);
    QSpinBox *actual = number(0, 42000, 0, " mV");
    dialog->add_input("Voltage:", actual);
    const auto offset = std::make_shared<int16_t>();
    dialog->add_step("Calibrate Gain", [=] {
        dialog->write([device, offset = *offset, actual = actual->value()]() -> QString {
            const int measured = device.get_voltage();
            if (measured == 0 || actual == 0)
                return NOT_IN_RANGE;
            device.set_calibration(offset, actual, measured);
            return {};
        });
    });

    QLabel *voltage = dialog->add_value("Voltage:");
    dialog->poll([device] { return device.get_voltage(); },
                 [voltage](int millivolts) { voltage->setText(QString("%1 mV").arg(millivolts)); }, 100);
    QLabel *offset_label = dialog->add_value("Offset:");
    QLabel *multiplier = dialog->add_value("Gain Multiplier:");
    QLabel *divisor = dialog->add_value("Gain Divisor:");
    dialog->read_back([device] { return device.get_calibration(); },
                      [=](const Dev::Calibration &calibration) {
                          *offset = calibration.offset;
                          offset_label->setNum(calibration.offset);
                          multiplier->setNum(calibration.multiplier);
                          divisor->setNum(calibration.divisor);
                      });
    dialog->add_close_button();
    return dialog;
}

static void build(MeasuringPanel &panel, const Dev &device) {
    panel.plot_value([device] { return device.get_voltage(); }, VOLTAGE);
    panel
        .add_settings(access(device, &Dev::get_oversampling, &Dev::set_oversampling),
                      {.write_back = WriteBack::changed, .on_failure = OnFailure::count})
        ->add("Oversampling:", choice({"32x (0.56ms)", "64x (1.12ms)", "128x (2.24ms)", "256x (4.48ms)",
                                       "512x (8.96ms)", "1024x (17.92ms)", "2048x (35.84ms)", "4096x (71.68ms)",
                                       "8192x (143.36ms)", "16384x (286.72ms)"}));
    panel.add_control(
        make_dialog_button("Calibration...", [&tab = panel.tab, device] { return make_calibration(tab, device); }));
}

static const RegisterTab<MeasuringTab<Dev, build>> registered{"analog_in_v3"};

} // namespace analog_in_v3
