#include "bindings/quorblet_temperature_v2.h"
#include "plugin_system/parts/quantities.h"
#include "plugin_system/plugins/temperature_v2/heater.h"

namespace temperature_v2 {

static void build(MeasuringPanel &panel, const QuorbletTemperatureV2 &device) {
    panel.plot_value([device] { return device.get_temperature(); }, TEMPERATURE, {}, 250);
    add_heater(panel, device);
}

static const RegisterTab<MeasuringTab<QuorbletTemperatureV2, build>> registered{"temperature_v2"};

} // namespace temperature_v2
