#include "bindings/quorblet_dust_detector.h"
#include "plugin_system/parts/measuring_panel.h"

namespace dust_detector {

static void build(MeasuringPanel &panel, const QuorbletDustDetector &device) {
    panel.plot_value([device] { return device.get_dust_density(); },
                     {"Dust Density", "Dust Density [µg/m³]", 1, 1, plain_text(" µg/m³")});
}

static const RegisterTab<MeasuringTab<QuorbletDustDetector, build>> registered{"dust_detector"};

} // namespace dust_detector
