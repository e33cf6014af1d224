#pragma once

#include "plugin_system/parts/motor_panel.h"

// Differences between DC motor drivers, apart from their functions.
struct DcDriver {
    Access<bool> enabled;
    int lowest_frequency, highest_frequency; // Hz
    bool arrows;                             // spin boxes have arrows
    bool brake_resets_velocity;              // a full brake sets the velocity to 0
    int velocity_period_ms;
    QString shutdown_reasons;
};

// The tab of a DC motor driver. Velocities are duty cycles: 32767 is full speed forward.
class DcDrivePanel : public SpeedPanel {
public:
    explicit DcDrivePanel(PluginBase &tab);

    // Adds all controls that drive the motor. Values that are to appear above the velocity have to be added before.
    template <class Dev> void add_drive(const Dev &device, const DcDriver &driver);
    void show_velocity(int velocity);

    OnceMessage *const message;

private:
    QButtonGroup *add_drive_modes(); // ids: 0 for brake, 1 for coast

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

    // The settings are read in the order of these calls.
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
        enabled->read(); // the device has disabled its driver
        message->report("Emergency Shutdown", "Emergency Shutdown: " + reasons);
    });
}

// Like add_drive(), for drivers with a co-processor, which also report their supply. on_power gets these values, too.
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
