#include "bindings/quorblet_humidity_v2.h"
#include "plugin_system/plugins/temperature_v2/heater.h"
#include "plugin_system/quantities.h"

namespace humidity_v2 {

struct Plots {
    PlotWidget *humidity, *temperature;
};

static void build(MeasuringPanel &panel, const QuorbletHumidityV2 &device) {
    // The device takes the lengths of both averages at once, so each plot's spin box writes the other's, too.
    const auto plots = std::make_shared<Plots>();
    const PlotOptions options{.moving_average_config =
                                  MovingAverageConfig{1, 1000, panel.tab.guarded([plots, device](int) {
                                                          device.set_moving_average_configuration(
                                                              plots->humidity->get_moving_average_value(),
                                                              plots->temperature->get_moving_average_value());
                                                      })}};
    *plots = {panel.plot_value([device] { return device.get_humidity(); }, RELATIVE_HUMIDITY, options)->widget(),
              panel.plot_value([device] { return device.get_temperature(); }, TEMPERATURE, options)->widget()};

    add_heater(panel, device);
    panel.read_at_start([device] { return device.get_moving_average_configuration(); },
                        [plots](const auto &lengths) {
                            plots->humidity->set_moving_average_value(lengths.moving_average_length_humidity);
                            plots->temperature->set_moving_average_value(lengths.moving_average_length_temperature);
                        });
}

static const RegisterTab<MeasuringTab<QuorbletHumidityV2, build>> registered{"humidity_v2"};

} // namespace humidity_v2
