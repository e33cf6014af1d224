#include "bindings/quorblet_ptc_v2.h"
#include "plugin_system/plugins/ptc/ptc_panel.h"

namespace ptc_v2 {

static const RegisterTab<MeasuringTab<QuorbletPTCV2, build_ptc>> registered{"ptc_v2"};

} // namespace ptc_v2
