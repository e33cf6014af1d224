#include "bindings/quorblet_industrial_ptc.h"
#include "plugin_system/plugins/ptc/ptc_panel.h"

namespace industrial_ptc {

static const RegisterTab<MeasuringTab<QuorbletIndustrialPTC, build_ptc>> registered{"industrial_ptc"};

} // namespace industrial_ptc
