#include "bindings/quorblet_accelerometer.h"
#include "plugin_system/plugins/accelerometer/acceleration_plot.h"

namespace accelerometer {

static void build(MeasuringPanel &panel, const QuorbletAccelerometer &device) {
    auto *temperature = named(new FixedSizeLabel, "Temperature");
    add_acceleration_plot(panel, device, 1000, 3, {temperature});
    panel.tab.poll([device] { return device.get_temperature(); },
                   [temperature](int value) { temperature->setText(QString("Temperature: %1°C").arg(value)); }, 1000);

    auto *led = panel.add_settings(led_access(device), {.write_back = WriteBack::changed});
    using Configuration = QuorbletAccelerometer::Configuration;
    panel
        .add_settings(
            access(device, &QuorbletAccelerometer::get_configuration, &QuorbletAccelerometer::set_configuration),
            {.write_back = WriteBack::each_change, .fill_order = {0, 2, 1}})
        ->add("Full Scale:", &Configuration::full_scale, choice({"2 g", "4 g", "6 g", "8 g", "16 g"}))
        ->add("Data Rate:", &Configuration::data_rate,
              choice(
                  {"Off", "3.125 Hz", "6.25 Hz", "12.5 Hz", "25 Hz", "50 Hz", "100 Hz", "400 Hz", "800 Hz", "1600 Hz"}))
        ->add("Filter Bandwidth:", &Configuration::filter_bandwidth, choice({"800 Hz", "400 Hz", "200 Hz", "50 Hz"}));
    led->add({}, flag("Enable LED"));
}

static const RegisterTab<MeasuringTab<QuorbletAccelerometer, build>> registered{"accelerometer"};

} // namespace accelerometer
