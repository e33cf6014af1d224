#include "bindings/quorb_silent_stepper.h"
#include "plugin_system/parts/main_board_actions.h"
#include "plugin_system/plugins/silent_stepper/silent_stepper_panel.h"

namespace silent_stepper {

static void build(StepperDrivePanel &panel, const QuorbSilentStepper &device) {
    add_status_led(panel.tab, device);
    add_reset(panel.tab, device);
    build_silent_stepper(panel, device,
                         {[device] { return device.is_enabled(); },
                          [device](bool enabled) { enabled ? device.enable() : device.disable(); }},
                         "SilentStepper_UnderVoltage");
}

static const RegisterTab<PanelTab<StepperDrivePanel, QuorbSilentStepper, build>> registered{"silent_stepper"};

} // namespace silent_stepper
