#include "bindings/quorblet_accelerometer_v2.h"
#include "plugin_system/plugins/accelerometer/acceleration_plot.h"

namespace accelerometer_v2 {

static void build(MeasuringPanel &panel, const QuorbletAccelerometerV2 &device) {
    add_acceleration_plot(panel, device, 10000, 4);
    panel.add_settings(
        {choice("Full Scale:", {"2 g", "4 g", "8 g"}),
         choice("Data Rate:", {"0.781 Hz", "1.563 Hz", "3.125 Hz", "6.2512 Hz", "12.5 Hz", "25 Hz", "50 Hz", "100 Hz",
                               "200 Hz", "400 Hz", "800 Hz", "1600 Hz", "3200 Hz", "6400 Hz", "12800 Hz", "25600 Hz"})},
        [device] {
            const auto c = device.get_configuration();
            return Values{c.full_scale, c.data_rate};
        },
        [device](const Values &v) { device.set_configuration(v[1], v[0]); }, {.echo = Echo::on_change});
    panel.center_controls();
}

static const RegisterTab<MeasuringTab<QuorbletAccelerometerV2, build>> registered{"accelerometer_v2"};

} // namespace accelerometer_v2
