#include "bindings/quorblet_industrial_analog_out.h"
#include "plugin_system/parts/control_rows.h"
#include "plugin_system/plugins/industrial_analog_out/linked_output.h"

namespace industrial_analog_out {

static void build(ControlRows &rows, const QuorbletIndustrialAnalogOut &device) {
    const Access<bool> enabled{[device] { return device.is_enabled(); },
                               [device](bool enable) { enable ? device.enable() : device.disable(); }};
    rows.add_row(new LinkedOutput(rows.tab, make_linked_output_device(device, enabled),
                                  {{"Output Voltage [mV]:"}, {"Output Current [µA]:"}}, OnFailure::report));
}

static const RegisterTab<ControlTab<QuorbletIndustrialAnalogOut, build>> registered{"industrial_analog_out"};

} // namespace industrial_analog_out
