#include "bindings/quorblet_dual_button_v2.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/plugins/dual_button/dual_button_panel.h"

#include <QVBoxLayout>

namespace dual_button_v2 {

class DualButtonV2 final : public DeviceTab<QuorbletDualButtonV2> {
public:
    DualButtonV2(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        auto *panel = new DualButtonPanel(*this, device, "Button Left", "Button Right");
        (new QVBoxLayout(this))->addWidget(panel);
        poll([device = device] { return device.get_button_state(); },
             [panel](const auto &state) {
                 panel->show_button_states(state.button_l, state.button_r);
                 panel->leds->read_regularly();
             },
             200);
    }
};

static const RegisterTab<DualButtonV2> registered{"dual_button_v2"};

} // namespace dual_button_v2
