#pragma once

#include <array>

#include "plugin_system/parts/tab_dialog.h"
#include "plugin_system/plugins/imu_v2/fusion_panel.h"

class ColorFrame;

namespace imu_v2 {

// The device calibrates itself while it is moved. This window shows its progress and saves the result.
class Calibration final : public TabDialog {
public:
    Calibration(PluginBase &tab, const FusionDevice &device);

private:
    void show_status(int status);

    std::array<ColorFrame *, 4> levels_;
    QPushButton *save_;
};

} // namespace imu_v2
