#include "bindings/quorblet_temperature.h"
#include "plugin_system/parts/measuring_panel.h"

namespace temperature {

static void build(MeasuringPanel &panel, const QuorbletTemperature &device) {
    panel.plot_value([device] { return device.get_temperature(); },
                     {"Temperature", "Temperature [°C]", 0.01, 100, fixed_text(2, " °C")});
}

static const RegisterTab<MeasuringTab<QuorbletTemperature, build>> registered{"temperature"};

} // namespace temperature
