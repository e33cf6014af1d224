#pragma once

#include <QGridLayout>

#include "plugin_system/parts/motor_panel.h"
#include "plugin_system/parts/value_dialog_button.h"

// Differences between stepper motor drivers, apart from their functions.
struct StepperDriver {
    Access<bool> enabled;
    QString position_title, current_title;
    bool has_velocity_label;             // in addition to the dial
    int lowest_current, highest_current; // mA
    QString under_voltage_type;          // type of the under-voltage message
};

// The tab of a stepper motor driver. A move to a position has to end, or be stopped, before the next command.
class StepperDrivePanel : public SpeedPanel {
public:
    explicit StepperDrivePanel(PluginBase &tab);

    // Values are read in the order of these calls and of those that add the device kind's own settings.
    template <class Dev> void add_speed(const Dev &device);
    template <class Dev> void add_drive(const Dev &device, const StepperDriver &driver);

    QFormLayout *const below_commands;
    SliderSpinColumn *add_slider(const QString &title) { return MotorPanel::add_slider(title, SLIDER); }

private:
    static constexpr SliderSpinOptions SLIDER{.maximum = 65535, .step = 1000, .page_step = 1000, .arrows = false};

    enum Move { NONE, ENDLESS, TO_POSITION };

    template <class Dev> void add_commands(const Dev &device);
    template <class Dev> void add_movement(const Dev &device, const StepperDriver &driver);
    template <class Dev> void add_supply(const Dev &device, const StepperDriver &driver);
    void add_move(const QString &title, const std::function<void(int steps)> &start);
    void set_enabled(bool enabled);
    void set_move(Move move);

    OnceMessage *const message_;
    std::vector<QWidget *> brakes_, directions_, go_;
    bool enabled_ = false;
};

template <class Dev> void StepperDrivePanel::add_speed(const Dev &device) {
    add_settings(access(device, &Dev::get_max_velocity, &Dev::set_max_velocity), WriteBack::changed)
        ->add({}, add_slider("Max Velocity\nsteps/s"));
    using Ramping = typename Dev::SpeedRamping;
    add_settings(access(device, &Dev::get_speed_ramping, &Dev::set_speed_ramping), WriteBack::each_change)
        ->add({}, &Ramping::acceleration, add_slider("Acceleration\nsteps/s²"))
        ->add({}, &Ramping::deacceleration, add_slider("Deceleration\nsteps/s²"));
}

template <class Dev> void StepperDrivePanel::add_drive(const Dev &device, const StepperDriver &driver) {
    QCheckBox *enable = flag("Enable Stepper Motor");
    above_sliders->addWidget(enable);
    add_settings(driver.enabled)->add({}, enable)->follow([this](bool enabled) { set_enabled(enabled); });
    add_commands(device);
    add_movement(device, driver);
    add_supply(device, driver);
}

template <class Dev> void StepperDrivePanel::add_commands(const Dev &device) {
    const auto command = [&](const QString &text, void (Dev::*start)() const, Move move) {
        const auto call = [device, start] { (device.*start)(); };
        return make_command(text, call, [this, move] { set_move(move); });
    };
    directions_ = {command("Forward", &Dev::drive_forward, ENDLESS),
                   command("Backward", &Dev::drive_backward, ENDLESS)};
    brakes_ = {command("Stop", &Dev::stop, NONE), command("Full Brake", &Dev::full_brake, NONE)};
    auto *grid = new QGridLayout;
    for (int i = 0; i < 2; ++i) {
        grid->addWidget(directions_[i], 0, i);
        grid->addWidget(brakes_[i], 1, i);
    }
    below_sliders->addLayout(grid);
    below_sliders->addLayout(below_commands);
    add_move("Drive To:", [device](int position) { device.set_target_position(position); });
    add_move("Drive Steps:", [device](int steps) { device.set_steps(steps); });
    set_move(NONE);
}

template <class Dev> void StepperDrivePanel::add_movement(const Dev &device, const StepperDriver &driver) {
    const auto add = [&](const QString &title, auto getter) {
        return add_value(
            title, "0", [=] { return (device.*getter)(); }, [](int value) { return QString::number(value); }, 100);
    };
    QLabel *position = add(driver.position_title, &Dev::get_current_position);
    tab.on_callback(device.CALLBACK_POSITION_REACHED, [this, position](int reached) {
        position->setText(QString::number(reached));
        set_move(NONE);
    });
    add("Remaining Steps:", &Dev::get_remaining_steps);
    QLabel *number =
        driver.has_velocity_label ? add_row(above_dial, "Current Velocity:", new FixedSizeLabel("0")) : nullptr;
    tab.poll([device] { return device.get_current_velocity(); },
             [this, number](int velocity) {
                 dial->set_velocity(velocity);
                 if (number)
                     number->setText(QString::number(velocity));
             },
             100);
}

template <class Dev> void StepperDrivePanel::add_supply(const Dev &device, const StepperDriver &driver) {
    const auto volts = [](int millivolts) { return supply_text(millivolts, 'V'); };
    const auto add = [&](const QString &title, auto getter) {
        add_value(title, "0V", [=] { return (device.*getter)(); }, volts);
    };
    if constexpr (requires { &Dev::get_input_voltage; }) {
        add("Input Voltage:", &Dev::get_input_voltage);
    } else {
        add("Stack Voltage:", &Dev::get_stack_input_voltage);
        add("External Voltage:", &Dev::get_external_input_voltage);
    }

    auto *minimum_voltage =
        add_row(above_dial, "Minimum Motor Voltage:",
                new ValueDialogButton(tab, "5.0V", {"Choose minimum motor voltage in mV.", 0, 40000},
                                      access(device, &Dev::get_minimum_voltage, &Dev::set_minimum_voltage)));
    poll_text(minimum_voltage->value(), [device] { return device.get_minimum_voltage(); }, volts);
    report_under_voltage(tab, device.CALLBACK_UNDER_VOLTAGE, message_, driver.under_voltage_type,
                         minimum_voltage->value());
    auto *current = add_row(
        above_dial, driver.current_title,
        new ValueDialogButton(tab, "1A", {"Choose motor current in mA.", driver.lowest_current, driver.highest_current},
                              access(device, &Dev::get_motor_current, &Dev::set_motor_current)));
    poll_text(
        current->value(), [device] { return device.get_motor_current(); },
        [](int milliamperes) { return supply_text(milliamperes, 'A'); });
}
