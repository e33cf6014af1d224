#include "bindings/quorblet_voltage.h"
#include "plugin_system/parts/quantities.h"

namespace voltage {

static void build(MeasuringPanel &panel, const QuorbletVoltage &device) {
    panel.plot_value([device] { return device.get_voltage(); }, VOLTAGE);
}

static const RegisterTab<MeasuringTab<QuorbletVoltage, build>> registered{"voltage"};

} // namespace voltage
