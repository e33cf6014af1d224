#include "bindings/quorblet_analog_out_v3.h"
#include "plugin_system/plugins/analog_out_v2/output_panel.h"

namespace analog_out_v3 {

static void build(ControlRows &rows, const QuorbletAnalogOutV3 &device) {
    // Three decimals, like the output voltage, although the last one is always 0.
    const auto input_text = [](double volts) { return fixed(volts, 2) + "0 V"; };
    build_output(rows, device, {"Input Voltage:", "TBD V", input_text, "Output Voltage:"},
                 new DecimalSpinBox({0, 12, 3, 0.1, " V"}, 1000));
}

static const RegisterTab<ControlTab<QuorbletAnalogOutV3, build>> registered{"analog_out_v3"};

} // namespace analog_out_v3
