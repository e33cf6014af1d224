#include <algorithm>

#include "bindings/quorblet_ambient_light.h"
#include "plugin_system/measuring_panel.h"
#include "widgets/color_frame.h"

namespace ambient_light {

static void build(MeasuringPanel &panel, const QuorbletAmbientLight &device) {
    auto *brightness = new ColorFrame(25, 25, QColor(128, 128, 128));
    panel.plot_value([device] { return device.get_illuminance(); },
                     {"Illuminance", "Illuminance [lx]", 0.1, 10, plain_text(" lx (Lux)")},
                     {.extra_key_widgets = {brightness}}, 100,
                     [brightness](qint64 illuminance) {
                         const int grey = int(std::clamp<qint64>(illuminance * 255 / 9000, 0, 255));
                         brightness->set_color(QColor(grey, grey, grey));
                     });
}

static const RegisterTab<MeasuringTab<QuorbletAmbientLight, build>> registered{"ambient_light"};

} // namespace ambient_light
