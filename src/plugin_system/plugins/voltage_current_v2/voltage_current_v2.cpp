#include "bindings/quorblet_voltage_current_v2.h"
#include "plugin_system/parts/calibration_dialog.h"
#include "plugin_system/plugins/voltage_current/power_panel.h"

namespace voltage_current_v2 {

using Dev = QuorbletVoltageCurrentV2;

// Returns e.g. "-5 mV", "999 mV" or "5.0 V".
static QString live_text(int milli, const QString &unit) {
    return milli < 1000 ? QString("%1 m%2").arg(milli).arg(unit) : shortest(milli / 1000.0) + " " + unit;
}

static TabDialog *make_calibration(PluginBase &tab, const Dev &device) {
    auto *dialog = new CalibrationDialog(tab, "Voltage Current 2.0 Calibration", Dev::FUNCTION_SET_CALIBRATION);
    dialog->resize(521, 609);
    const auto show_live = [&](const QString &name, const QString &unit, auto getter) {
        QLabel *label = dialog->add_value(name);
        dialog->poll([device, getter] { return std::invoke(getter, device); },
                     [label, unit](int milli) { label->setText(live_text(milli, unit)); }, 100);
    };
    show_live("Voltage:", "V", &Dev::get_voltage);
    show_live("Current:", "A", &Dev::get_current);
    show_live("Power:", "W", &Dev::get_power);

    // The measured value becomes the divisor. It is read just before the write, since an earlier reading may still
    // include the calibration that was removed.
    const auto calibrate = [device](auto getter, auto write) -> QString {
        const int measured = std::invoke(getter, device);
        if (measured < 1 || measured > std::numeric_limits<uint16_t>::max())
            return QString("The module measures %1, but calibration needs 1 to 65535. Nothing was changed.")
                .arg(measured);
        write(measured);
        return {};
    };
    const auto calibration = std::make_shared<Dev::Calibration>();
    QSpinBox *voltage = number(1, 65535, 1, " mV");
    QSpinBox *current = number(1, 65535, 1, " mA");
    dialog->read_back([device] { return device.get_calibration(); },
                      [=](const Dev::Calibration &stored) {
                          *calibration = stored;
                          voltage->setValue(stored.voltage_multiplier);
                          current->setValue(stored.current_multiplier);
                      });

    dialog->add_text("<b>Step 1:</b> To recalibrate the Quorblet you have to remove the old<br>"
                     "calibration then first calibrate the voltage and then the current.");
    dialog->add_step("Remove Old Calibration",
                     [=] { dialog->write([device] { device.set_calibration(1, 1, 1, 1); }); });

    dialog->add_text("<b>Step 2:</b> Voltage calibration.<br><br>"
                     "A) Disconnect the load.<br>"
                     "B) Apply input voltage on the IN+ and IN- terminals.<br>"
                     "C) Measure the input voltage and enter the measured voltage below.<br>"
                     "D) Click \"Calibrate Voltage\". ");
    dialog->add_input("Voltage:", voltage);
    dialog->add_step("Calibrate Voltage", [=] {
        dialog->write([device, calibrate, actual = voltage->value()] {
            return calibrate(&Dev::get_voltage, [&](int measured) { device.set_calibration(actual, measured, 1, 1); });
        });
    });

    dialog->add_text("<b>Step 3:</b> Current calibration.<br><br>"
                     "A) Connect a load on the OUT+ and OUT- terminals.<br>"
                     "B) Measure the load current and enter the current below.<br>"
                     "C) Click \"Calibrate Current\". ");
    dialog->add_input("Current:", current);
    dialog->add_step("Calibrate Current", [=] {
        dialog->write([device, calibrate, stored = *calibration, actual = current->value()] {
            return calibrate(&Dev::get_current, [&](int measured) {
                device.set_calibration(stored.voltage_multiplier, stored.voltage_divisor, actual, measured);
            });
        });
    });
    dialog->add_close_button();
    return dialog;
}

static void build(MeasuringPanel &panel, const Dev &device) {
    QPushButton *calibration =
        make_dialog_button("Calibration...", [&tab = panel.tab, device] { return make_calibration(tab, device); });
    build_power_meter(panel, device, {"Save Configuration", "Clear Graphs"}, {calibration});
}

static const RegisterTab<MeasuringTab<Dev, build>> registered{"voltage_current_v2"};

} // namespace voltage_current_v2
