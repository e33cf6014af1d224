#include "bindings/quorblet_industrial_quad_relay_v2.h"
#include "plugin_system/plugins/industrial_digital_out_4_v2/four_channels.h"

namespace industrial_quad_relay_v2 {

static void build(ControlRows &panel, const QuorbletIndustrialQuadRelayV2 &device) {
    const QString folder = "plugin_system/plugins/industrial_quad_relay/";
    OutputDevice relays = four_outputs(device);
    relays.on_failure = OnFailure::report;
    build_four_outputs(panel, relays, "Switch:", {folder + "relay_close.bmp", folder + "relay_open.bmp"},
                       four_channel_leds(panel.tab, device));
}

static const RegisterTab<ControlTab<QuorbletIndustrialQuadRelayV2, build>> registered{"industrial_quad_relay_v2"};

} // namespace industrial_quad_relay_v2
