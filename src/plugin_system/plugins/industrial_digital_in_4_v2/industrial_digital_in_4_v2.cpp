#include "bindings/quorblet_industrial_digital_in_4_v2.h"
#include "plugin_system/plugins/industrial_digital_in_4/input_view.h"
#include "plugin_system/plugins/industrial_digital_out_4_v2/four_channels.h"

namespace industrial_digital_in_4_v2 {

static void build(ControlRows &panel, const QuorbletIndustrialDigitalIn4V2 &device) {
    const auto led_configs = four_channel_leds(panel.tab, device);
    FourChannels table(panel, "Value:");
    const std::array<InputView, 4> inputs{InputView(0), InputView(1), InputView(2), InputView(3)};
    for (size_t i = 0; i < 4; ++i)
        table.add(inputs[i].picture, inputs[i].value, led_configs[i]);
    panel.tab.poll([device] { return device.get_value(); },
                   [inputs](const std::array<bool, 4> &levels) {
                       for (size_t i = 0; i < 4; ++i)
                           inputs[i].show(levels[i]);
                   },
                   100);
}

static const RegisterTab<ControlTab<QuorbletIndustrialDigitalIn4V2, build>> registered{"industrial_digital_in_4_v2"};

} // namespace industrial_digital_in_4_v2
