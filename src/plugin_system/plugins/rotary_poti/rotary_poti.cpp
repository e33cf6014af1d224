#include "bindings/quorblet_rotary_poti.h"
#include "plugin_system/plugins/rotary_poti/rotary_poti_panel.h"

namespace rotary_poti {

static const RegisterTab<MeasuringTab<QuorbletRotaryPoti, build_rotary_poti>> registered{"rotary_poti"};

} // namespace rotary_poti
