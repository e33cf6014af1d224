#include "bindings/quorblet_humidity_v2.h"
#include "plugin_system/parts/quantities.h"
#include "plugin_system/plugins/temperature_v2/heater.h"

namespace humidity_v2 {

static void build(MeasuringPanel &panel, const QuorbletHumidityV2 &device) {
    const PlotOptions options{.moving_average_config = MovingAverageConfig{1, 1000, {}}};
    const auto *humidity = panel.plot_value([device] { return device.get_humidity(); }, RELATIVE_HUMIDITY, options);
    const auto *temperature = panel.plot_value([device] { return device.get_temperature(); }, TEMPERATURE, options);

    add_heater(panel, device);

    // The device takes both lengths in one call. Their controls are already below the plots.
    using Lengths = QuorbletHumidityV2::MovingAverageConfiguration;
    (new SettingsGroup(panel.tab,
                       access(device, &QuorbletHumidityV2::get_moving_average_configuration,
                              &QuorbletHumidityV2::set_moving_average_configuration),
                       {}, {.when = WriteWhen::each_step}))
        ->add({}, &Lengths::moving_average_length_humidity, humidity->widget()->moving_average_edit())
        ->add({}, &Lengths::moving_average_length_temperature, temperature->widget()->moving_average_edit());
}

static const RegisterTab<MeasuringTab<QuorbletHumidityV2, build>> registered{"humidity_v2"};

} // namespace humidity_v2
