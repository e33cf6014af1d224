#include "bindings/quorblet_ptc.h"
#include "plugin_system/plugins/ptc/ptc_panel.h"

namespace ptc {

static const RegisterTab<MeasuringTab<QuorbletPTC, build_ptc>> registered{"ptc"};

} // namespace ptc
