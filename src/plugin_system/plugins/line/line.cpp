#include "bindings/quorblet_line.h"
#include "plugin_system/parts/measuring_panel.h"
#include "plugin_system/plugins/line/reflectivity_frame.h"

namespace line {

static void build(MeasuringPanel &panel, const QuorbletLine &device) {
    auto *frame = new ReflectivityFrame;
    panel.add_beside_plots(frame);
    panel.plot_value([device] { return device.get_reflectivity(); }, {"Reflectivity", "Reflectivity", 1}, {}, 25,
                     [frame](qint64 reflectivity) { frame->set_reflectivity(int(reflectivity)); });
}

static const RegisterTab<MeasuringTab<QuorbletLine, build>> registered{"line"};

} // namespace line
