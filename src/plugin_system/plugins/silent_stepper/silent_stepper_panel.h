#pragma once

#include <QTabWidget>

#include "plugin_system/plugins/stepper/stepper_drive_panel.h"

// The page with the state that the driver chip reports, such as a stalled motor.
class DriverStatusPage : public QWidget {
public:
    DriverStatusPage();

    template <class Status> void show_status(const Status &status) {
        show_phases(open_load_, status.open_load);
        show_phases(short_to_ground_, status.short_to_ground);
        show_over_temperature(status.over_temperature);
        motor_stalled_->setText(status.motor_stalled ? "Yes" : "No");
        actual_motor_current_->setText(QString::number(status.actual_motor_current));
        full_step_active_->setText(status.full_step_active ? "Yes" : "No");
        stallguard_result_->setText(QString::number(status.stallguard_result));
        stealth_voltage_amplitude_->setText(QString::number(status.stealth_voltage_amplitude));
    }

private:
    static void show_phases(QLabel *label, int phases);
    void show_over_temperature(int level);

    QLabel *open_load_, *short_to_ground_, *over_temperature_, *motor_stalled_, *actual_motor_current_,
        *full_step_active_, *stallguard_result_, *stealth_voltage_amplitude_;
};

Place add_settings_page(QTabWidget *pages, const QString &title);
void add_step_resolution(QFormLayout *form, QComboBox *resolution, QCheckBox *interpolation);

// Builds the tab of a silent driver, which has many settings and takes those of a page in one call.
template <class Dev>
QTabWidget *build_silent_stepper(StepperDrivePanel &panel, const Dev &device, const Access<bool> &enabled,
                                 const QString &under_voltage_type) {
    panel.add_speed(device);
    panel.add_drive(device, {.enabled = enabled,
                             .position_title = "Position:",
                             .current_title = "Maximum Motor Current:",
                             .has_velocity_label = false,
                             .lowest_current = 360,
                             .highest_current = 1640,
                             .under_voltage_type = under_voltage_type});
    auto *pages = new QTabWidget;
    panel.add_pages(pages);
    const Place basic = add_settings_page(pages, "Basic"), stealth = add_settings_page(pages, "Stealth"),
                coolstep = add_settings_page(pages, "Coolstep"), spreadcycle = add_settings_page(pages, "Spreadcycle"),
                misc = add_settings_page(pages, "Misc");
    const auto fill_page = [&](const Place &page, auto get, auto set) {
        return new SettingsGroup(panel.tab, access(device, get, set), page,
                                 {.on_failure = OnFailure::ignore, .when = WriteWhen::each_step});
    };

    // The settings are read in this order.
    using Step = typename Dev::StepConfiguration;
    QComboBox *resolution = choice({"256", "128", "64", "32", "16", "8", "4", "2 (half step)", "1 (full step)"});
    QCheckBox *interpolation = flag("Interpolate");
    add_step_resolution(panel.below_commands, resolution, interpolation);
    panel.add_settings(access(device, &Dev::get_step_configuration, &Dev::set_step_configuration))
        ->add({}, &Step::step_resolution, resolution)
        ->add({}, &Step::interpolation, interpolation);

    using Basic = typename Dev::BasicConfiguration;
    fill_page(basic, &Dev::get_basic_configuration, &Dev::set_basic_configuration)
        ->add("Standstill Current", &Basic::standstill_current, number(0, 1640, 0), "mA (up to max motor current)")
        ->add("Motor Run Current", &Basic::motor_run_current, number(0, 1640, 0), "mA (up to max motor current)")
        ->add("Standstill Delay Time", &Basic::standstill_delay_time, number(0, 307, 0), "ms")
        ->add("Power Down Time", &Basic::power_down_time, number(0, 5222, 0), "ms")
        ->add("Stealth Threshold", &Basic::stealth_threshold, number(0, 65535, 0), "full steps/s")
        ->add("Coolstep Threshold", &Basic::coolstep_threshold, number(0, 65535, 0), "full steps/s")
        ->add("Classic Threshold", &Basic::classic_threshold, number(0, 65535, 0), "full steps/s")
        ->add({}, &Basic::high_velocity_chopper_mode, flag("High Velocity Chopper Mode"));

    using Spreadcycle = typename Dev::SpreadcycleConfiguration;
    fill_page(spreadcycle, &Dev::get_spreadcycle_configuration, &Dev::set_spreadcycle_configuration)
        ->add("Slow Decay Duration", &Spreadcycle::slow_decay_duration, number(0, 15, 0), "*32 clock cycles @12.8MHz")
        ->add({}, &Spreadcycle::enable_random_slow_decay, flag("Enable Random Slow Decay"))
        ->add("Fast Decay Duration", &Spreadcycle::fast_decay_duration, number(0, 15, 0), "*32 clock cycles @12.8MHz")
        ->add("Hysteresis Start Value", &Spreadcycle::hysteresis_start_value, number(0, 7, 0), "*1/512")
        ->add("Hysteresis End Value", &Spreadcycle::hysteresis_end_value, number(-3, 12, 0), "*1/512")
        ->add("Sine Wave Offset", &Spreadcycle::sine_wave_offset, number(-3, 12, 0), "*1/512 to absolut value")
        ->add("Chopper Mode", &Spreadcycle::chopper_mode, choice({"Spread Cycle", "Fast Decay"}))
        ->add("Comparator Blank Time", &Spreadcycle::comparator_blank_time,
              choice({"16 clocks", "24 clocks", "36 clocks", "54 clocks"}))
        ->add({}, &Spreadcycle::fast_decay_without_comparator, flag("Fast Decay Without Comparator"));

    using Stealth = typename Dev::StealthConfiguration;
    fill_page(stealth, &Dev::get_stealth_configuration, &Dev::set_stealth_configuration)
        ->add({}, &Stealth::enable_stealth, flag("Enable Stealth"))
        ->add("Amplitude", &Stealth::amplitude, number(0, 255, 0))
        ->add("Gradient", &Stealth::gradient, number(0, 255, 0))
        ->add({}, &Stealth::enable_autoscale, flag("Enable Autoscale"))
        ->add({}, &Stealth::force_symmetric, flag("Force Symmetric"))
        ->add("Freewheel Mode", &Stealth::freewheel_mode,
              choice({"Normal", "Freewheeling", "Coil Short LS", "Coil Short HS"}));

    using Coolstep = typename Dev::CoolstepConfiguration;
    fill_page(coolstep, &Dev::get_coolstep_configuration, &Dev::set_coolstep_configuration)
        ->add("Minimum Stallguard Value", &Coolstep::minimum_stallguard_value, number(0, 15, 0), "*32 (0=off)")
        ->add("Maximum Stallguard Value", &Coolstep::maximum_stallguard_value, number(0, 15, 0), "(+min value)*32")
        ->add("Current Up Step Width", &Coolstep::current_up_step_width, choice({"1", "2", "4", "8"}),
              "per stallguard value")
        ->add("Current Down Step Width", &Coolstep::current_down_step_width, choice({"32", "8", "2", "1"}),
              "per stallguard value")
        ->add("Minimum Current", &Coolstep::minimum_current, choice({"1/2", "1/4"}), "of motor run current")
        ->add("Stallguard Threshold Value", &Coolstep::stallguard_threshold_value, number(-64, 63, 0),
              "lower=higher sensitivity")
        ->add("Stallguard Mode", &Coolstep::stallguard_mode, choice({"Standard", "Filtered"}));

    using Misc = typename Dev::MiscConfiguration;
    fill_page(misc, &Dev::get_misc_configuration, &Dev::set_misc_configuration)
        ->add({}, &Misc::disable_short_to_ground_protection, flag("Disable Short To Ground Protection"))
        ->add("Synchronize Phase Frequency", &Misc::synchronize_phase_frequency, number(0, 15, 0),
              "f_sync = 12.8MHz/(value*64) (0=off)");

    auto *status = new DriverStatusPage;
    pages->addTab(status, "Driver Status");
    panel.tab.poll([device] { return device.get_driver_status(); },
                   [status](const auto &values) { status->show_status(values); }, 1000);
    return pages;
}
