#include "bindings/quorblet_solid_state_relay_v2.h"
#include "plugin_system/plugins/dual_relay/relay_panel.h"

namespace solid_state_relay_v2 {

static const RegisterTab<ControlTab<QuorbletSolidStateRelayV2, build_solid_state_relay>> registered{
    "solid_state_relay_v2"};

} // namespace solid_state_relay_v2
