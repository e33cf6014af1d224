#include "bindings/quorblet_dual_button.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/plugins/dual_button/dual_button_panel.h"

#include <QVBoxLayout>

namespace dual_button {

class DualButton final : public DeviceTab<QuorbletDualButton> {
public:
    DualButton(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        auto *panel = new DualButtonPanel(*this, device, "Button L", "Button R");
        (new QVBoxLayout(this))->addWidget(panel);
        read_at_start(
            *this, [device = device] { return device.get_button_state(); },
            [panel](const auto &state) { panel->show_button_states(state.button_l, state.button_r); });
        // The LEDs are read again, since the report may be older than a click. Otherwise, a click on one side would
        // write back the old state of the other.
        on_callback(device.CALLBACK_STATE_CHANGED, [this, panel](uint8_t button_l, uint8_t button_r, uint8_t, uint8_t) {
            panel->show_button_states(button_l, button_r);
            if (is_started())
                panel->leds->read();
        });
    }
};

static const RegisterTab<DualButton> registered{"dual_button"};

} // namespace dual_button
