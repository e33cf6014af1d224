#include "bindings/quorblet_color_v2.h"
#include "plugin_system/plugins/color/color_panel.h"

namespace color_v2 {

static void build(MeasuringPanel &panel, const QuorbletColorV2 &device) {
    build_color(panel, device, access(device, &QuorbletColorV2::get_configuration, &QuorbletColorV2::set_configuration),
                access(device, &QuorbletColorV2::get_light, &QuorbletColorV2::set_light));
}

static const RegisterTab<MeasuringTab<QuorbletColorV2, build>> registered{"color_v2"};

} // namespace color_v2
