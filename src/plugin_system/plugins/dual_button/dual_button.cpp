#include "bindings/quorblet_dual_button.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/plugins/dual_button/dual_button_panel.h"

#include <QVBoxLayout>

namespace dual_button {

class DualButton final : public DeviceTab<QuorbletDualButton> {
public:
    DualButton(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info)
        : DeviceTab(ipcon, std::move(info)), panel_(new DualButtonPanel(*this, device, "Button L", "Button R")) {
        (new QVBoxLayout(this))->addWidget(panel_);
        on_callback(device.CALLBACK_STATE_CHANGED,
                    [this](uint8_t button_l, uint8_t button_r, uint8_t led_l, uint8_t led_r) {
                        panel_->show_led_states(led_l, led_r);
                        panel_->show_button_states(button_l, button_r);
                        // An answer that arrives together with this report may be handled in either order.
                        if (is_started())
                            start();
                    });
    }

private:
    void start() override {
        panel_->read_leds();
        buttons_.ask([device = device] { return device.get_button_state(); },
                     [this](const auto &state) { panel_->show_button_states(state.button_l, state.button_r); });
    }

    DualButtonPanel *panel_;
    Question buttons_{*this};
};

static const RegisterTab<DualButton> registered{"dual_button"};

} // namespace dual_button
