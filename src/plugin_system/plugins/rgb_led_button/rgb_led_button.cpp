#include "bindings/quorblet_rgb_led_button.h"
#include "plugin_system/parts/question.h"
#include "plugin_system/plugins/rgb_led/rgb_led_panel.h"

namespace rgb_led_button {

using rgb_led::Color;
using rgb_led::RGBLEDPanel;

static void build(RGBLEDPanel &panel, const QuorbletRGBLEDButton &device) {
    panel.connect_led({[device] {
                           const auto [red, green, blue] = device.get_color();
                           return Color{red, green, blue};
                       },
                       [device](const Color &color) { device.set_color(color.r, color.g, color.b); }},
                      device.FUNCTION_SET_COLOR, OnFailure::count);

    auto *button_state = add_row(panel.above_pickers, "Button State:", new QLabel("Released"));
    const auto show = [button_state](int state) {
        button_state->setText(state == QuorbletRGBLEDButton::BUTTON_STATE_RELEASED ? "Released" : "Pressed");
    };
    PluginBase &tab = panel.tab;
    tab.on_callback(device.CALLBACK_BUTTON_STATE_CHANGED, show);
    read_at_start(tab, [device] { return device.get_button_state(); }, show);
}

static const RegisterTab<PanelTab<RGBLEDPanel, QuorbletRGBLEDButton, build>> registered{"rgb_led_button"};

} // namespace rgb_led_button
