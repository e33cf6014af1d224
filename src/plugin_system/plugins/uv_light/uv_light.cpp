#include "bindings/quorblet_uv_light.h"
#include "plugin_system/parts/measuring_panel.h"
#include "widgets/index_label.h"

namespace uv_light {

static void build(MeasuringPanel &panel, const QuorbletUVLight &device) {
    auto *index = new IndexLabel("UV Index");
    panel.plot_value([device] { return device.get_uv_light(); },
                     {"UV Light", "UV Light [mW/m²]", 0.1, 10, plain_text(" mW/m²")}, {.extra_key_widgets = {index}},
                     100, [index](qint64 uv_light) { index->set_index(double(uv_light) / 250); });
}

static const RegisterTab<MeasuringTab<QuorbletUVLight, build>> registered{"uv_light"};

} // namespace uv_light
