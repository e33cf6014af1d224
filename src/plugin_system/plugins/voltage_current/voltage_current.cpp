#include "bindings/quorblet_voltage_current.h"
#include "plugin_system/plugins/voltage_current/power_panel.h"

namespace voltage_current {

static void build(MeasuringPanel &panel, const QuorbletVoltageCurrent &device) {
    using Dev = QuorbletVoltageCurrent;
    build_power_meter(panel, device, {"Save\nConfiguration", "Clear\nGraphs"});
    panel.next_control_row();
    auto *calibration =
        panel.add_settings(access(device, &Dev::get_calibration, &Dev::set_calibration), {.when = WriteWhen::saved});
    calibration->add("Gain Multiplier:", &Dev::Calibration::gain_multiplier, number(1, 65535, 1))
        ->add("Gain Divisor:", &Dev::Calibration::gain_divisor, number(1, 65535, 1));
    panel.add_control(calibration->save_button("Save\nCalibration"));
}

static const RegisterTab<MeasuringTab<QuorbletVoltageCurrent, build>> registered{"voltage_current"};

} // namespace voltage_current
