#include "bindings/quorblet_color.h"
#include "plugin_system/plugins/color/color_panel.h"

namespace color {

static void build(MeasuringPanel &panel, const QuorbletColor &device) {
    build_color(panel, device, access(device, &QuorbletColor::get_config, &QuorbletColor::set_config),
                {[device] { return device.is_light_on() == QuorbletColor::LIGHT_ON; },
                 [device](bool on) { on ? device.light_on() : device.light_off(); }});
}

static const RegisterTab<MeasuringTab<QuorbletColor, build>> registered{"color"};

} // namespace color
