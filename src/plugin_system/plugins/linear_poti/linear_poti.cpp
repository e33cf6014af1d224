#include "bindings/quorblet_linear_poti.h"
#include "plugin_system/plugins/linear_poti/linear_poti_panel.h"

namespace linear_poti {

static const RegisterTab<MeasuringTab<QuorbletLinearPoti, build_linear_poti>> registered{"linear_poti"};

} // namespace linear_poti
