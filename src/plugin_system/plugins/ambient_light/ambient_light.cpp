#include "bindings/quorblet_ambient_light.h"
#include "plugin_system/parts/measuring_panel.h"
#include "plugin_system/plugins/ambient_light/brightness_swatch.h"

namespace ambient_light {

static void build(MeasuringPanel &panel, const QuorbletAmbientLight &device) {
    auto *brightness = new BrightnessSwatch;
    panel.plot_value([device] { return device.get_illuminance(); },
                     {"Illuminance", "Illuminance [lx]", 0.1, 10, plain_text(" lx (Lux)")},
                     {.extra_key_widgets = {brightness}}, 100,
                     [brightness](qint64 illuminance) { brightness->set_illuminance(illuminance, 9000); });
}

static const RegisterTab<MeasuringTab<QuorbletAmbientLight, build>> registered{"ambient_light"};

} // namespace ambient_light
