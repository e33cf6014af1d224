#include "bindings/quorblet_distance_ir_v2.h"
#include "plugin_system/plugins/distance_ir/distance_plot.h"

namespace distance_ir_v2 {

static void build(MeasuringPanel &panel, const QuorbletDistanceIRV2 &device) {
    add_distance_plot(panel, device, 10);
    panel
        .add_settings(access(device, &QuorbletDistanceIRV2::get_moving_average_configuration,
                             &QuorbletDistanceIRV2::set_moving_average_configuration))
        ->add("Moving Average Length:", number(1, 1000, 25));
    panel.add_settings(access(device, &QuorbletDistanceIRV2::get_sensor_type, &QuorbletDistanceIRV2::set_sensor_type))
        ->add("Sensor Type:", choice({"2Y0A41 (4-30cm)", "2Y0A21 (10-80cm)", "2Y0A02 (20-150cm)"}));
}

static const RegisterTab<MeasuringTab<QuorbletDistanceIRV2, build>> registered{"distance_ir_v2"};

} // namespace distance_ir_v2
