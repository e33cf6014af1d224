#include "bindings/quorblet_industrial_digital_out_4_v2.h"
#include "plugin_system/plugins/industrial_digital_out_4_v2/four_channels.h"

namespace industrial_digital_out_4_v2 {

static void build(ControlRows &panel, const QuorbletIndustrialDigitalOut4V2 &device) {
    const QString folder = "plugin_system/plugins/industrial_digital_out_4_v2/";
    OutputDevice outputs = four_outputs(device);
    outputs.verb = "Set";
    outputs.on = "High";
    outputs.off = "Low";
    outputs.write_ends_monoflop = [&tab = panel.tab] { return tab.firmware_version() >= Version{2, 0, 1}; };
    build_four_outputs(panel, outputs, "Value:", {folder + "ido4_high.bmp", folder + "ido4_low.bmp"},
                       four_channel_leds(panel.tab, device));
}

static const RegisterTab<ControlTab<QuorbletIndustrialDigitalOut4V2, build>> registered{"industrial_digital_out_4_v2"};

} // namespace industrial_digital_out_4_v2
