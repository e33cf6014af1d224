#include "bindings/quorb_hat_zero.h"

#include <QVBoxLayout>

#include "core/numbers.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/plugins/hat/port_buttons.h"
#include "widgets/controls.h"

namespace hat_zero {

class HATZero final : public DeviceTab<QuorbHATZero> {
public:
    HATZero(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        auto *voltages = new QGroupBox("Voltages");
        auto *usb = add_row(voltages, "USB Voltage:", new QLabel("TBD"));
        poll([device = device] { return device.get_usb_voltage(); },
             [usb](int millivolts) { usb->setText(fixed(millivolts / 1000.0, 2) + 'V'); }, 250);

        auto *layout = new QVBoxLayout(this);
        layout->addWidget(voltages);
        layout->addWidget(new hat::PortButtons(*this));
        layout->addStretch();
    }
};

static const RegisterTab<HATZero> registered{"hat_zero"};

} // namespace hat_zero
