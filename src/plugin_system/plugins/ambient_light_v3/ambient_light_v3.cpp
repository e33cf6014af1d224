#include "bindings/quorblet_ambient_light_v3.h"
#include "plugin_system/plugins/ambient_light_v2/illuminance_panel.h"

namespace ambient_light_v3 {

static void build(MeasuringPanel &panel, const QuorbletAmbientLightV3 &device) {
    build_illuminance(panel, device, 0.001, true);
}

static const RegisterTab<MeasuringTab<QuorbletAmbientLightV3, build>> registered{"ambient_light_v3"};

} // namespace ambient_light_v3
