#include "bindings/quorblet_silent_stepper_v2.h"
#include "plugin_system/parts/gpio_triggers.h"
#include "plugin_system/plugins/silent_stepper/silent_stepper_panel.h"

namespace silent_stepper_v2 {

using Dev = QuorbletSilentStepperV2;

static void build(StepperDrivePanel &panel, const Dev &device) {
    QTabWidget *pages = build_silent_stepper(panel, device, access(device, &Dev::get_enabled, &Dev::set_enabled),
                                             "SilentStepperV2_UnderVoltage");
    pages->addTab(new GpioTriggers(panel.tab, device, {.state_period_ms = 100, .keeps_callbacks = false}), "GPIO");
}

static const RegisterTab<PanelTab<StepperDrivePanel, Dev, build>> registered{"silent_stepper_v2"};

} // namespace silent_stepper_v2
