#include "bindings/quorblet_solid_state_relay.h"
#include "plugin_system/plugins/dual_relay/relay_panel.h"

namespace solid_state_relay {

static const RegisterTab<ControlTab<QuorbletSolidStateRelay, build_solid_state_relay>> registered{"solid_state_relay"};

} // namespace solid_state_relay
