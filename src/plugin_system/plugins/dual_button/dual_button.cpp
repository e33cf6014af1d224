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
        // A report may be older than a click or an answer, so everything is read again. The LEDs aren't even shown
        // until then, or a click on one side would write back the old state of the other.
        on_callback(device.CALLBACK_STATE_CHANGED, [this](uint8_t button_l, uint8_t button_r, uint8_t, uint8_t) {
            panel_->show_button_states(button_l, button_r);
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
