#include "bindings/quorblet_industrial_dual_0_20ma.h"
#include "plugin_system/plugins/industrial_dual_0_20ma/current_loops_panel.h"

namespace industrial_dual_0_20ma {

static void build(MeasuringPanel &panel, const QuorbletIndustrialDual020mA &device) {
    build_current_loops(panel, device, "Sensor");
    panel.center_controls();
}

static const RegisterTab<MeasuringTab<QuorbletIndustrialDual020mA, build>> registered{"industrial_dual_0_20ma"};

} // namespace industrial_dual_0_20ma
