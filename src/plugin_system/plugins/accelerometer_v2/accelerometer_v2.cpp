#include "bindings/quorblet_accelerometer_v2.h"
#include "plugin_system/plugins/accelerometer/acceleration_plot.h"

namespace accelerometer_v2 {

static void build(MeasuringPanel &panel, const QuorbletAccelerometerV2 &device) {
    add_acceleration_plot(panel, device, 10000, 4);
    using Configuration = QuorbletAccelerometerV2::Configuration;
    panel
        .add_settings(
            access(device, &QuorbletAccelerometerV2::get_configuration, &QuorbletAccelerometerV2::set_configuration),
            {.write_back = WriteBack::each_change})
        ->add("Full Scale:", &Configuration::full_scale, choice({"2 g", "4 g", "8 g"}))
        ->add("Data Rate:", &Configuration::data_rate,
              choice({"0.781 Hz", "1.563 Hz", "3.125 Hz", "6.2512 Hz", "12.5 Hz", "25 Hz", "50 Hz", "100 Hz", "200 Hz",
                      "400 Hz", "800 Hz", "1600 Hz", "3200 Hz", "6400 Hz", "12800 Hz", "25600 Hz"}));
    panel.center_controls();
}

static const RegisterTab<MeasuringTab<QuorbletAccelerometerV2, build>> registered{"accelerometer_v2"};

} // namespace accelerometer_v2
