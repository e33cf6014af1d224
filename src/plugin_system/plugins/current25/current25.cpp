#include "bindings/quorblet_current25.h"
#include "plugin_system/plugins/current12/current_panel.h"

namespace current25 {

static const RegisterTab<MeasuringTab<QuorbletCurrent25, build_current>> registered{"current25"};

} // namespace current25
