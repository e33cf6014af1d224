#include "bindings/quorblet_co2_v2.h"
#include "plugin_system/parts/quantities.h"

namespace co2_v2 {

static void build(MeasuringPanel &panel, const QuorbletCO2V2 &device) {
    auto *co2 = panel.add_plot({"CO2", "CO2 [PPM]", 1, 1, plain_text(" PPM")});
    panel.next_plot_row();
    auto *temperature = panel.add_plot(TEMPERATURE);
    auto *humidity = panel.add_plot(RELATIVE_HUMIDITY);

    panel.tab.poll([device] { return device.get_all_values(); },
                   [=](const auto &values) {
                       co2->set_value(0, values.co2_concentration);
                       temperature->set_value(0, values.temperature);
                       humidity->set_value(0, values.humidity);
                   },
                   250);
}

static const RegisterTab<MeasuringTab<QuorbletCO2V2, build>> registered{"co2_v2"};

} // namespace co2_v2
