#include "bindings/quorblet_industrial_digital_in_4.h"
#include "plugin_system/plugins/industrial_digital_in_4/debounce_row.h"
#include "plugin_system/plugins/industrial_digital_in_4/input_view.h"
#include "plugin_system/plugins/industrial_digital_out_4/grouped_channels.h"

namespace industrial_digital_in_4 {

static void build(ControlRows &panel, const QuorbletIndustrialDigitalIn4 &device) {
    auto *grouped = new GroupedChannels(panel, module_group(device, false));
    std::vector<InputView> inputs;
    for (int channel = 0; channel < 16; ++channel) {
        inputs.emplace_back(channel);
        grouped->add(inputs.back().picture, inputs.back().value);
    }
    panel.tab.poll([device] { return device.get_value(); },
                   [inputs](int levels) {
                       for (size_t i = 0; i < inputs.size(); ++i)
                           inputs[i].show(levels >> i & 1);
                   },
                   50);
    add_debounce_row(panel, device, "Set Period", OnFailure::report);
}

static const RegisterTab<ControlTab<QuorbletIndustrialDigitalIn4, build>> registered{"industrial_digital_in_4"};

} // namespace industrial_digital_in_4
