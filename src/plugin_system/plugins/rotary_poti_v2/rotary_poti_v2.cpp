#include "bindings/quorblet_rotary_poti_v2.h"
#include "plugin_system/plugins/rotary_poti/rotary_poti_panel.h"

namespace rotary_poti_v2 {

static const RegisterTab<MeasuringTab<QuorbletRotaryPotiV2, rotary_poti::build_rotary_poti>> registered{
    "rotary_poti_v2"};

} // namespace rotary_poti_v2
