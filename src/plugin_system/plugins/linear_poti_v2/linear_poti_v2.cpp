#include "bindings/quorblet_linear_poti_v2.h"
#include "plugin_system/plugins/linear_poti/linear_poti_panel.h"

namespace linear_poti_v2 {

static const RegisterTab<MeasuringTab<QuorbletLinearPotiV2, linear_poti::build_linear_poti>> registered{
    "linear_poti_v2"};

} // namespace linear_poti_v2
