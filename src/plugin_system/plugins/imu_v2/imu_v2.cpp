#include "bindings/quorb_imu_v2.h"

#include <QHBoxLayout>

#include "plugin_system/device_tab.h"
#include "plugin_system/parts/main_board_actions.h"
#include "plugin_system/parts/settings.h"
#include "plugin_system/plugins/imu_v2/fusion_panel.h"

namespace imu_v2 {

class IMUV2 final : public DeviceTab<QuorbIMUV2> {
public:
    IMUV2(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        auto *panel = new FusionPanel(*this, make_fusion_device(device, "IMU Quorb"));
        (new QHBoxLayout(this))->addWidget(panel);

        auto *leds = flag("Enable Orientation and Direction LEDs");
        leds->setChecked(true);
        const Access<bool> access{[device = device] { return device.are_leds_on(); },
                                  [device = device](bool on) { on ? device.leds_on() : device.leds_off(); }};
        (new SettingsGroup(*this, access,
                           [panel](const QString &, QWidget *control, const QString &) { panel->add_control(control); },
                           {.write_back = WriteBack::changed}))
            ->add({}, leds);

        add_status_led(*this, device);
        add_reset(*this, device);
    }
};

static const RegisterTab<IMUV2> registered{"imu_v2"};

} // namespace imu_v2
