#include "bindings/quorblet_accelerometer.h"
#include "plugin_system/plugins/accelerometer/acceleration_plot.h"

namespace accelerometer {

static void build(MeasuringPanel &panel, const QuorbletAccelerometer &device) {
    auto *temperature = named(new FixedSizeLabel, "Temperature");
    add_acceleration_plot(panel, device, 1000, 3, {temperature});
    panel.tab.poll([device] { return device.get_temperature(); },
                   [temperature](int value) { temperature->setText(QString("Temperature: %1°C").arg(value)); }, 1000);

    auto *led = panel.add_settings(led_access(device), {.write_back = WriteBack::changed});
    auto *full_scale = choice({"2 g", "4 g", "6 g", "8 g", "16 g"});
    auto *data_rate =
        choice({"Off", "3.125 Hz", "6.25 Hz", "12.5 Hz", "25 Hz", "50 Hz", "100 Hz", "400 Hz", "800 Hz", "1600 Hz"});
    auto *bandwidth = choice({"800 Hz", "400 Hz", "200 Hz", "50 Hz"});
    panel.add_control({"Full Scale:", full_scale});
    panel.add_control({"Data Rate:", data_rate});
    panel.add_control({"Filter Bandwidth:", bandwidth});
    // Filled, and therefore written back, in another order than they are placed.
    using Configuration = QuorbletAccelerometer::Configuration;
    (new SettingsGroup(
         panel.tab,
         access(device, &QuorbletAccelerometer::get_configuration, &QuorbletAccelerometer::set_configuration), {},
         {.write_back = WriteBack::each_change}))
        ->add({}, &Configuration::full_scale, full_scale)
        ->add({}, &Configuration::filter_bandwidth, bandwidth)
        ->add({}, &Configuration::data_rate, data_rate);
    led->add({}, flag("Enable LED"));
}

static const RegisterTab<MeasuringTab<QuorbletAccelerometer, build>> registered{"accelerometer"};

} // namespace accelerometer
