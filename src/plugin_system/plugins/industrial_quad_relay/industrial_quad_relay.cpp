#include "bindings/quorblet_industrial_quad_relay.h"
#include "plugin_system/plugins/industrial_digital_out_4/grouped_channels.h"

namespace industrial_quad_relay {

static void build(ControlRows &panel, const QuorbletIndustrialQuadRelay &device) {
    const QString folder = "plugin_system/plugins/industrial_quad_relay/";
    build_grouped_outputs(panel, module_group(device, true), grouped_outputs(device),
                          {folder + "relay_close.bmp", folder + "relay_open.bmp"}, "Value:");
}

static const RegisterTab<ControlTab<QuorbletIndustrialQuadRelay, build>> registered{"industrial_quad_relay"};

} // namespace industrial_quad_relay
