#include "bindings/quorblet_multi_touch.h"
#include "plugin_system/plugins/multi_touch/multi_touch_panel.h"

namespace multi_touch {

// The device represents the inputs as the bits of a number.
static Inputs to_inputs(int mask) {
    Inputs inputs;
    for (size_t input = 0; input < inputs.size(); ++input)
        inputs[input] = mask >> input & 1;
    return inputs;
}

static int to_mask(const Inputs &inputs) {
    int mask = 0;
    for (size_t input = 0; input < inputs.size(); ++input)
        mask |= inputs[input] << input;
    return mask;
}

static void build(ControlRows &panel, const QuorbletMultiTouch &device) {
    InputGrid *grid =
        build_multi_touch(panel, device,
                          {[device] { return to_inputs(device.get_electrode_config()); },
                           [device](const Inputs &enabled) { device.set_electrode_config(to_mask(enabled)); }});
    panel.tab.on_callback(device.CALLBACK_TOUCH_STATE, [grid](int mask) { grid->show_touched(to_inputs(mask)); });
}

static const RegisterTab<ControlTab<QuorbletMultiTouch, build>> registered{"multi_touch"};

} // namespace multi_touch
