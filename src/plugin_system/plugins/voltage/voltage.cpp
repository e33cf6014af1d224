#include "bindings/quorblet_voltage.h"
#include "plugin_system/measuring_panel.h"

namespace voltage {

static void build(MeasuringPanel &panel, const QuorbletVoltage &device) {
    panel.plot_value([device] { return device.get_voltage(); },
                     {"Voltage", "Voltage [V]", 0.001, 1000, format_voltage});
}

static const RegisterTab<MeasuringTab<QuorbletVoltage, build>> registered{"voltage"};

} // namespace voltage
