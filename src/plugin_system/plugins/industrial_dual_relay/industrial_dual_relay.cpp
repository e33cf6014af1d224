#include "bindings/quorblet_industrial_dual_relay.h"
#include "plugin_system/plugins/dual_relay/relay_panel.h"

namespace industrial_dual_relay {

static void build(ControlRows &panel, const QuorbletIndustrialDualRelay &device) {
    const QString folder = "plugin_system/plugins/industrial_dual_relay/";
    build_relays(panel, two_relays(device),
                 {{{0, {folder + "channel0_a.bmp", folder + "channel0_b.bmp"}, "Channel 0"}},
                  {{1, {folder + "channel1_a.bmp", folder + "channel1_b.bmp"}, "Channel 1"}}});
}

static const RegisterTab<ControlTab<QuorbletIndustrialDualRelay, build>> registered{"industrial_dual_relay"};

} // namespace industrial_dual_relay
