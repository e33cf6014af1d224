#include "bindings/quorblet_industrial_digital_in_4_v2.h"
#include "plugin_system/plugins/industrial_digital_out_4_v2/four_channels.h"

namespace industrial_digital_in_4_v2 {

static void build(ControlRows &panel, const QuorbletIndustrialDigitalIn4V2 &device) {
    const QString folder = "plugin_system/plugins/industrial_digital_in_4/";
    const auto led_configs = four_channel_leds(panel.tab, device);
    FourChannels table(panel, "Value:");
    std::array<StatePicture *, 4> pictures;
    std::array<QLabel *, 4> values;
    for (size_t i = 0; i < 4; ++i) {
        pictures[i] = new StatePicture({folder + "dio_vcc.bmp", folder + "dio_gnd.bmp"});
        values[i] = named(new QLabel("-"), QString("Value %1").arg(i));
        table.add(pictures[i], values[i], led_configs[i]);
    }
    panel.tab.poll([device] { return device.get_value(); },
                   [=](const std::array<bool, 4> &levels) {
                       for (size_t i = 0; i < 4; ++i) {
                           pictures[i]->show_state(levels[i]);
                           values[i]->setText(levels[i] ? "High" : "Low");
                       }
                   },
                   100);
}

static const RegisterTab<ControlTab<QuorbletIndustrialDigitalIn4V2, build>> registered{"industrial_digital_in_4_v2"};

} // namespace industrial_digital_in_4_v2
