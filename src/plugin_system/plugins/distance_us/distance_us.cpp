#include "bindings/quorblet_distance_us.h"
#include "plugin_system/parts/measuring_panel.h"

namespace distance_us {

static void build(MeasuringPanel &panel, const QuorbletDistanceUS &device) {
    panel.plot_value([device] { return device.get_distance_value(); }, {"Distance Value", "Distance Value", 1});
    panel
        .add_settings(access(device, &QuorbletDistanceUS::get_moving_average, &QuorbletDistanceUS::set_moving_average))
        ->add("Moving Average Length:", number(0, 100, 20));
    panel.center_controls();
}

static const RegisterTab<MeasuringTab<QuorbletDistanceUS, build>> registered{"distance_us"};

} // namespace distance_us
