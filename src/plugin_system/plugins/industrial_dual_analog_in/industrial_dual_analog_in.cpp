#include "bindings/quorblet_industrial_dual_analog_in.h"
#include "plugin_system/plugins/industrial_dual_analog_in/dual_analog_in_panel.h"

namespace industrial_dual_analog_in {

static void build(MeasuringPanel &panel, const QuorbletIndustrialDualAnalogIn &device) {
    const bool has_fixed_calibration = panel.tab.firmware_version() >= Version{2, 0, 1};
    build_dual_analog_in(panel, device, {.write_back = WriteBack::changed, .on_failure = OnFailure::count},
                         has_fixed_calibration ? MILLIVOLTS_PER_COUNT : 244.0 / 38588);
}

static const RegisterTab<MeasuringTab<QuorbletIndustrialDualAnalogIn, build>> registered{"industrial_dual_analog_in"};

} // namespace industrial_dual_analog_in
