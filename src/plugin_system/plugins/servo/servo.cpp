#include "bindings/quorb_servo.h"

#include "plugin_system/parts/main_board_actions.h"
#include "plugin_system/parts/value_dialog_button.h"
#include "plugin_system/plugins/servo/servo_demo.h"
#include "plugin_system/plugins/servo/servo_panel.h"

namespace servo {

namespace {

constexpr int OUTPUTS = 7, ALL_OUTPUTS = 255;

// The driver's values, as last read. Those of disabled outputs aren't updated.
struct Status {
    struct Output {
        bool enabled;
        int position, velocity, acceleration;
    };

    int current = 0, stack_voltage = 0, external_voltage = 0, output_voltage = 0, minimum_voltage = 0;
    std::array<Output, OUTPUTS> outputs{};

    void read(const QuorbServo &device, int selected) {
        current = selected == ALL_OUTPUTS ? device.get_overall_current() : device.get_servo_current(selected);
        stack_voltage = device.get_stack_input_voltage();
        external_voltage = device.get_external_input_voltage();
        output_voltage = device.get_output_voltage();
        minimum_voltage = device.get_minimum_voltage();
        for (int i = 0; i < OUTPUTS; ++i) {
            Output &output = outputs[size_t(i)];
            output.enabled = device.is_enabled(i);
            if (!output.enabled)
                continue;
            output.position = device.get_current_position(i);
            output.velocity = device.get_current_velocity(i);
            output.acceleration = device.get_acceleration(i);
        }
    }
};

void add_settings(ServoPanel &panel, const QuorbServo &device) {
    panel.add_outputs({.outputs = OUTPUTS,
                       .all_outputs = ALL_OUTPUTS,
                       .write_back = WriteBack::changed,
                       .longest_pulse = 65535,
                       .longest_period = 65535,
                       .last_column = "Acc"});
    panel.add_position(device);
    panel
        .add_output_settings(output_access(device, &QuorbServo::get_velocity, &QuorbServo::set_velocity),
                             WriteBack::changed)
        ->add({}, panel.add_slider("Velocity<br>(°/100s)", 65535));
    panel
        .add_output_settings(output_access(device, &QuorbServo::get_acceleration, &QuorbServo::set_acceleration),
                             WriteBack::changed)
        ->add({}, panel.add_slider("Acceleration<br>(°/100s²)", 65535));
    panel.add_period(device);
    panel.add_enabled([device](int output) -> Access<bool> {
        return {[=] { return device.is_enabled(output); },
                [=](bool enabled) { enabled ? device.enable(output) : device.disable(output); }};
    });
    panel.add_limits(device);
}

void add_status(ServoPanel &panel, const QuorbServo &device) {
    PluginBase &tab = panel.tab;
    auto *current = add_row(panel.above_dial, "Current Consumption:", new FixedSizeLabel("100mA"));
    auto *external_voltage = add_row(panel.above_dial, "External Voltage:", new FixedSizeLabel("0V"));
    auto *stack_voltage = add_row(panel.above_dial, "Stack Voltage:", new FixedSizeLabel("0V"));
    const auto add_voltage = [&](const QString &title, const ValueDialogButton::Dialog &dialog, auto get, auto set) {
        return add_row(panel.below_dial, title, new ValueDialogButton(tab, "5.0V", dialog, access(device, get, set)))
            ->value();
    };
    QLabel *minimum_voltage = add_voltage(
        "Minimum Voltage:",
        {.label = "Choose Minimum Servo Voltage in mV:", .minimum = 5000, .maximum = 65535, .title = "Servo Quorb"},
        &QuorbServo::get_minimum_voltage, &QuorbServo::set_minimum_voltage);
    QLabel *output_voltage =
        add_voltage("Output Voltage:",
                    {.label = "Choose Output Voltage in mV:", .minimum = 2000, .maximum = 9000, .title = "Servo Quorb"},
                    &QuorbServo::get_output_voltage, &QuorbServo::set_output_voltage);
    report_under_voltage(tab, device.CALLBACK_UNDER_VOLTAGE, new OnceMessage(&panel), "Servo_UnterVoltage",
                         minimum_voltage);

    const auto read = [device, selected = panel.selected(), status = std::make_shared<Status>()] {
        try {
            status->read(device, *selected);
        } catch (const Error &) { // show the values read so far
        }
        return *status;
    };
    const auto show = [=, grid = panel.grid](const Status &status) {
        current->setText(QString("%1mA").arg(status.current));
        external_voltage->setText(supply_text(status.external_voltage, 'V'));
        stack_voltage->setText(supply_text(status.stack_voltage, 'V'));
        minimum_voltage->setText(supply_text(status.minimum_voltage, 'V'));
        output_voltage->setText(supply_text(status.output_voltage, 'V'));
        for (int i = 0; i < OUTPUTS; ++i) {
            const Status::Output &output = status.outputs[size_t(i)];
            grid->show_enabled(i, output.enabled);
            if (output.enabled)
                grid->show_values(i, output.position, output.velocity * 100 / 65535, output.acceleration * 100 / 65535);
        }
    };
    tab.poll(read, show, 100);
}

void add_demo(ServoPanel &panel, const QuorbServo &device) {
    auto *demo = new ServoDemo(panel.tab, device);
    auto *button = named(new QPushButton("Start Test"));
    ignore_double_clicks(button);
    panel.below_sliders->addWidget(button);
    const auto run = [=](bool running) {
        button->setText(running ? "Stop Test" : "Start Test");
        demo->set_running(running);
    };
    QObject::connect(button, &QPushButton::clicked, demo, [=] { run(!demo->is_running()); });
    QObject::connect(&panel.tab, &PluginBase::stopped, demo, [=] { run(false); });
}

void build(ServoPanel &panel, const QuorbServo &device) {
    if (panel.tab.firmware_version() >= Version{2, 3, 1})
        add_status_led(panel.tab, device, WriteBack::never);
    add_reset(panel.tab, device);
    add_settings(panel, device);
    add_status(panel, device);
    add_demo(panel, device);
}

const RegisterTab<PanelTab<ServoPanel, QuorbServo, build>> registered{"servo"};

} // namespace

} // namespace servo
