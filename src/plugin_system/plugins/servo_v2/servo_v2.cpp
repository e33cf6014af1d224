#include "bindings/quorblet_servo_v2.h"

#include <numeric>

#include "plugin_system/plugins/servo/servo_panel.h"

namespace servo_v2 {

using servo::output_access;
using servo::ServoPanel;

namespace {

constexpr int OUTPUTS = 10, FULL_CURRENT = 200; // mA

void add_settings(ServoPanel &panel, const QuorbletServoV2 &device) {
    panel.add_outputs({.outputs = OUTPUTS,
                       .all_outputs = 65535,
                       .write_back = WriteBack::never,
                       .longest_pulse = 1000000,
                       .longest_period = 1000000,
                       .last_column = "Cur"});
    panel.add_enabled(output_access(device, &QuorbletServoV2::get_enabled, &QuorbletServoV2::set_enable));
    panel.add_position(device);
    using Motion = QuorbletServoV2::MotionConfiguration;
    panel
        .add_output_settings(output_access(device, &QuorbletServoV2::get_motion_configuration,
                                           &QuorbletServoV2::set_motion_configuration),
                             WriteBack::never)
        ->add({}, &Motion::velocity, panel.add_slider("Velocity<br>(°/100s)", 500000))
        ->add({}, &Motion::acceleration, panel.add_slider("Acceleration<br>(°/100s²)", 500000))
        ->add({}, &Motion::deceleration, panel.add_slider("Deceleration\n(°/100s²)", 500000, 10));
    panel.add_period(device);
    panel.add_limits(device);
}

void build(ServoPanel &panel, const QuorbletServoV2 &device) {
    add_settings(panel, device);

    auto *current = add_row(panel.above_dial, "Current Consumption:", new FixedSizeLabel("100mA"));
    auto *voltage = add_row(panel.above_dial, "Input Voltage:", new FixedSizeLabel("0V"));
    const auto show = [=, &panel](const QuorbletServoV2::Status &status) {
        const auto &currents = status.current;
        const int milliamperes = panel.is_all_selected() ? std::accumulate(currents.begin(), currents.end(), 0)
                                                         : currents[size_t(*panel.selected())];
        current->setText(QString("%1mA").arg(milliamperes));
        voltage->setText(supply_text(status.input_voltage, 'V'));
        for (size_t i = 0; i < OUTPUTS; ++i) {
            panel.grid->show_enabled(int(i), status.enabled[i]);
            panel.grid->show_values(int(i), status.current_position[i], status.current_velocity[i] * 100 / 65535,
                                    currents[i] * 100 / FULL_CURRENT);
        }
    };
    panel.tab.poll([device] { return device.get_status(); }, show, 100);
}

const RegisterTab<PanelTab<ServoPanel, QuorbletServoV2, build>> registered{"servo_v2"};

} // namespace

} // namespace servo_v2
