#include "bindings/quorblet_humidity.h"
#include "plugin_system/parts/measuring_panel.h"

namespace humidity {

static void build(MeasuringPanel &panel, const QuorbletHumidity &device) {
    panel.plot_value([device] { return device.get_humidity(); },
                     {"Relative Humidity", "Relative Humidity [%RH]", 0.1, 10, plain_text(" %RH")});
}

static const RegisterTab<MeasuringTab<QuorbletHumidity, build>> registered{"humidity"};

} // namespace humidity
