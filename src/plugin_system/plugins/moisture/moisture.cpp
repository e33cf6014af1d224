#include "bindings/quorblet_moisture.h"
#include "plugin_system/parts/measuring_panel.h"

namespace moisture {

static void build(MeasuringPanel &panel, const QuorbletMoisture &device) {
    panel.plot_value([device] { return device.get_moisture_value(); }, {"Moisture Value", "Moisture Value", 1});
}

static const RegisterTab<MeasuringTab<QuorbletMoisture, build>> registered{"moisture"};

} // namespace moisture
