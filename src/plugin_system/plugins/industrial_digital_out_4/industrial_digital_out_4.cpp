#include "bindings/quorblet_industrial_digital_out_4.h"
#include "plugin_system/plugins/industrial_digital_out_4/grouped_channels.h"

namespace industrial_digital_out_4 {

static void build(ControlRows &panel, const QuorbletIndustrialDigitalOut4 &device) {
    const QString folder = "plugin_system/plugins/industrial_digital_out_4/";
    OutputDevice outputs = grouped_outputs(device);
    outputs.on = "High";
    outputs.off = "Low";
    build_grouped_outputs(panel, module_group(device, true), outputs, {folder + "dio_vcc.bmp", folder + "dio_gnd.bmp"},
                          "State:");
}

static const RegisterTab<ControlTab<QuorbletIndustrialDigitalOut4, build>> registered{"industrial_digital_out_4"};

} // namespace industrial_digital_out_4
