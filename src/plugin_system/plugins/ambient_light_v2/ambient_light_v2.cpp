#include "bindings/quorblet_ambient_light_v2.h"
#include "plugin_system/plugins/ambient_light_v2/illuminance_panel.h"

namespace ambient_light_v2 {

static void build(MeasuringPanel &panel, const QuorbletAmbientLightV2 &device) {
    build_illuminance(panel, device, 0.01, panel.tab.firmware_version() >= Version{2, 0, 2});
}

static const RegisterTab<MeasuringTab<QuorbletAmbientLightV2, build>> registered{"ambient_light_v2"};

} // namespace ambient_light_v2
