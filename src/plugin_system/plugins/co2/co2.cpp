#include "bindings/quorblet_co2.h"
#include "plugin_system/parts/measuring_panel.h"

namespace co2 {

static void build(MeasuringPanel &panel, const QuorbletCO2 &device) {
    panel.plot_value([device] { return device.get_co2_concentration(); },
                     {"CO2 Concentration", "CO2 Concentration [ppm]", 1, 1, plain_text(" ppm")});
}

static const RegisterTab<MeasuringTab<QuorbletCO2, build>> registered{"co2"};

} // namespace co2
