#pragma once

#include "plugin_system/parts/motor_panel.h"

// What differs between drivers for DC motors, beside their functions.
struct DcDriver {
    Access<bool> enabled;
    int lowest_frequency, highest_frequency; // Hz
    bool arrows;                             // beside the numbers
    bool brake_resets_velocity;              // the control then shows 0
    int velocity_period_ms;
    QString shutdown_reasons;
};

// The tab of a driver for a DC motor. Its velocity is a duty cycle: 32767 is full speed forward.
class DcDrivePanel : public SpeedPanel {
public:
    explicit DcDrivePanel(PluginBase &tab);

    // All that drives the motor. The kind's own values stand above the velocity, so it adds them before.
    template <class Dev> void add_drive(const Dev &device, const DcDriver &driver);
    void show_velocity(int velocity);

    OnceMessage *const message;

private:
    QButtonGroup *add_drive_modes(); // by id: whether the motor coasts

    QLabel *const velocity_;
};

template <class Dev> void DcDrivePanel::add_drive(const Dev &device, const DcDriver &driver) {
    const auto slider = [&](const QString &title, int minimum, int maximum, int step = 1000, int page_step = 1000) {
        return add_slider(
            title,
            {.minimum = minimum, .maximum = maximum, .step = step, .page_step = page_step, .arrows = driver.arrows});
    };
    QCheckBox *enable = flag("Enable DC Motor");
    above_sliders->addWidget(enable);
    add_row(above_dial, "Current Velocity:", velocity_);

    // The device is asked in this order.
    add_settings<bool>({[device] { return device.get_drive_mode() != Dev::DRIVE_MODE_DRIVE_BRAKE; },
                        [device](bool coasts) {
                            device.set_drive_mode(coasts ? Dev::DRIVE_MODE_DRIVE_COAST : Dev::DRIVE_MODE_DRIVE_BRAKE);
                        }})
        ->add({}, add_drive_modes());
    auto *velocity = add_settings(access(device, &Dev::get_velocity, &Dev::set_velocity))
                         ->add({}, slider("Velocity", -32767, 32767));
    if constexpr (requires { &Dev::get_motion; }) {
        using Motion = typename Dev::Motion;
        add_settings(access(device, &Dev::get_motion, &Dev::set_motion))
            ->add({}, &Motion::acceleration, slider("Acceleration", 0, 65535))
            ->add({}, &Motion::deceleration, slider("Deceleration", 0, 65535, 1, 10));
    } else {
        add_settings(access(device, &Dev::get_acceleration, &Dev::set_acceleration))
            ->add({}, slider("Acceleration", 0, 65535));
    }
    add_settings(access(device, &Dev::get_pwm_frequency, &Dev::set_pwm_frequency))
        ->add({}, slider("PWM Frequency (Hz)", driver.lowest_frequency, driver.highest_frequency));
    auto *enabled = add_settings(driver.enabled)->add({}, enable);

    const auto braked = [velocity, resets = driver.brake_resets_velocity] {
        if (resets)
            velocity->show_values(0);
    };
    below_sliders->addWidget(make_command("Full Brake", [device] { device.full_brake(); }, braked));

    tab.poll([device] { return device.get_current_velocity(); }, [this](int velocity) { show_velocity(velocity); },
             driver.velocity_period_ms);
    tab.on_callback(device.CALLBACK_EMERGENCY_SHUTDOWN, [this, enabled, reasons = driver.shutdown_reasons] {
        enabled->read(); // the device has switched its driver off
        message->report("Emergency Shutdown", "Emergency Shutdown: " + reasons);
    });
}

// The same for drivers with a co-processor. on_power also gets what they tell of their supply.
template <class Dev, class F = Ignore> void add_drive_v2(DcDrivePanel &panel, const Dev &device, F on_power = {}) {
    const auto text = [](int thousandths, QChar unit) {
        return thousandths < 1000 ? QString("%1m%2").arg(thousandths).arg(unit) : fixed(thousandths / 1000.0, 1) + unit;
    };
    auto *voltage = add_row(panel.above_dial, "Input Voltage:", new FixedSizeLabel("0V"));
    auto *current = add_row(panel.above_dial, "Current Consumption:", new FixedSizeLabel("0A"));
    panel.tab.poll([device] { return device.get_power_statistics(); },
                   [=](const auto &power) {
                       voltage->setText(text(power.voltage, 'V'));
                       current->setText(text(power.current, 'A'));
                       on_power(power);
                   },
                   100);

    panel.add_drive(device, {.enabled = access(device, &Dev::get_enabled, &Dev::set_enabled),
                             .lowest_frequency = 1000,
                             .highest_frequency = 50000,
                             .arrows = true,
                             .brake_resets_velocity = true,
                             .velocity_period_ms = 50,
                             .shutdown_reasons = "Short-Circuit or Over-Temperature or Under-Voltage"});
}
