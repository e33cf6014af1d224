#include "bindings/quorblet_current12.h"
#include "plugin_system/plugins/current12/current_panel.h"

namespace current12 {

static const RegisterTab<MeasuringTab<QuorbletCurrent12, build_current>> registered{"current12"};

} // namespace current12
