#include "bindings/quorblet_industrial_dual_ac_relay.h"
#include "plugin_system/parts/channel_led.h"
#include "plugin_system/plugins/dual_relay/relay_panel.h"

namespace industrial_dual_ac_relay {

static void build(ControlRows &panel, const QuorbletIndustrialDualACRelay &device) {
    const QString folder = "plugin_system/plugins/industrial_dual_ac_relay/";
    const StatePicture::Files pictures{folder + "relay_close.bmp", folder + "relay_open.bmp"};
    build_relays(panel, two_relays(device),
                 {{{0, pictures, "Channel 0"}, channel_led(panel.tab, device, 0)},
                  {{1, pictures, "Channel 1"}, channel_led(panel.tab, device, 1)}});
}

static const RegisterTab<ControlTab<QuorbletIndustrialDualACRelay, build>> registered{"industrial_dual_ac_relay"};

} // namespace industrial_dual_ac_relay
