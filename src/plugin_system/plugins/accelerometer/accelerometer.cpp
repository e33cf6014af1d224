#include "bindings/quorblet_accelerometer.h"
#include "plugin_system/plugins/accelerometer/acceleration_plot.h"

namespace accelerometer {

static void build(MeasuringPanel &panel, const QuorbletAccelerometer &device) {
    auto *temperature = named(new FixedSizeLabel, "Temperature");
    add_acceleration_plot(panel, device, 1000, 3, {temperature});
    panel.tab.poll([device] { return device.get_temperature(); },
                   [temperature](int value) { temperature->setText(QString("Temperature: %1°C").arg(value)); }, 1000);

    panel.add_settings(
        {choice("Full Scale:", {"2 g", "4 g", "6 g", "8 g", "16 g"}),
         choice("Data Rate:",
                {"Off", "3.125 Hz", "6.25 Hz", "12.5 Hz", "25 Hz", "50 Hz", "100 Hz", "400 Hz", "800 Hz", "1600 Hz"}),
         choice("Filter Bandwidth:", {"800 Hz", "400 Hz", "200 Hz", "50 Hz"})},
        [device] {
            const auto c = device.get_configuration();
            return Values{c.full_scale, c.data_rate, c.filter_bandwidth};
        },
        [device](const Values &v) { device.set_configuration(v[1], v[0], v[2]); },
        {.echo = Echo::on_change, .fill_order = {0, 2, 1}});
    panel.add_settings(
        {flag("Enable LED")}, [device] { return Values{device.is_led_on()}; },
        [device](const Values &v) { v[0] ? device.led_on() : device.led_off(); }, {.echo = Echo::on_change});
}

static const RegisterTab<MeasuringTab<QuorbletAccelerometer, build>> registered{"accelerometer"};

} // namespace accelerometer
