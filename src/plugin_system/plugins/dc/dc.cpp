#include "bindings/quorb_dc.h"
#include "plugin_system/parts/main_board_actions.h"
#include "plugin_system/parts/value_dialog_button.h"
#include "plugin_system/plugins/dc/dc_drive_panel.h"

namespace dc {

static void build(DcDrivePanel &panel, const QuorbDC &device) {
    PluginBase &tab = panel.tab;
    if (tab.firmware_version() >= Version{2, 3, 1})
        add_status_led(tab, device, WriteBack::never);
    add_reset(tab, device);

    const auto volts = [](int millivolts) { return supply_text(millivolts, 'V'); };
    panel.add_value("Stack Voltage:", "0V", [device] { return device.get_stack_input_voltage(); }, volts);
    panel.add_value("External Voltage:", "0V", [device] { return device.get_external_input_voltage(); }, volts);
    panel.add_value(
        "Current Consumption:", "0A", [device] { return device.get_current_consumption(); },
        [](int current) { return current < 1000 ? QString("%1mA").arg(current) : supply_text(current, 'A'); });

    panel.add_drive(device, {.enabled = {[device] { return device.is_enabled(); },
                                         [device](bool enabled) { enabled ? device.enable() : device.disable(); }},
                             .lowest_frequency = 1,
                             .highest_frequency = 20000,
                             .arrows = false,
                             .brake_resets_velocity = false,
                             .velocity_period_ms = 100,
                             .shutdown_reasons = "Short-Circuit or Over-Temperature"});
    tab.on_callback(device.CALLBACK_VELOCITY_REACHED, [&panel](int velocity) { panel.show_velocity(velocity); });

    auto *minimum_voltage =
        add_row(panel.below_dial, "Minimum Motor Voltage:",
                new ValueDialogButton(tab, "5V", {"Choose minimum motor voltage in mV.", 5000, 65535},
                                      access(device, &QuorbDC::get_minimum_voltage, &QuorbDC::set_minimum_voltage)));
    panel.poll_text(minimum_voltage->value(), [device] { return device.get_minimum_voltage(); }, volts);
    report_under_voltage(tab, device.CALLBACK_UNDER_VOLTAGE, panel.message, "DC_UnderVoltage",
                         minimum_voltage->value());
}

static const RegisterTab<PanelTab<DcDrivePanel, QuorbDC, build>> registered{"dc"};

} // namespace dc
