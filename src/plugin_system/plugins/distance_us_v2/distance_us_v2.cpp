#include "bindings/quorblet_distance_us_v2.h"
#include "plugin_system/parts/measuring_panel.h"

namespace distance_us_v2 {

static void build(MeasuringPanel &panel, const QuorbletDistanceUSV2 &device) {
    panel.plot_value([device] { return device.get_distance(); },
                     {"Distance", "Distance [cm]", 1, 10, fixed_text(1, " cm")});
    panel
        .add_settings(access(device, &QuorbletDistanceUSV2::get_update_rate, &QuorbletDistanceUSV2::set_update_rate),
                      {.write_back = WriteBack::changed})
        ->add("Update Rate:", choice({" 2 Hz", "10 Hz"}));
    panel.center_controls();
    panel.hide_line();
}

static const RegisterTab<MeasuringTab<QuorbletDistanceUSV2, build>> registered{"distance_us_v2"};

} // namespace distance_us_v2
