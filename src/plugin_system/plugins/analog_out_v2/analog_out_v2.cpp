#include "bindings/quorblet_analog_out_v2.h"
#include "plugin_system/plugins/analog_out_v2/output_panel.h"

namespace analog_out_v2 {

static void build(ControlRows &rows, const QuorbletAnalogOutV2 &device) {
    const auto input_text = [](double volts) { return "Input Voltage: " + fixed(volts, 2) + " V"; };
    build_output(rows, device, {{}, {}, input_text, "Output Voltage [mV]:"}, number(0, 12000, 0));
}

static const RegisterTab<ControlTab<QuorbletAnalogOutV2, build>> registered{"analog_out_v2"};

} // namespace analog_out_v2
