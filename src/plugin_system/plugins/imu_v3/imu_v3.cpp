#include "bindings/quorblet_imu_v3.h"

#include <QHBoxLayout>

#include "plugin_system/device_tab.h"
#include "plugin_system/plugins/imu_v2/fusion_panel.h"

namespace imu_v3 {

class IMUV3 final : public DeviceTab<QuorbletIMUV3> {
public:
    IMUV3(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        (new QHBoxLayout(this))
            ->addWidget(new imu_v2::FusionPanel(*this, imu_v2::make_fusion_device(device, "IMU Quorblet")));
    }
};

static const RegisterTab<IMUV3> registered{"imu_v3"};

} // namespace imu_v3
