#pragma once

#include <array>
#include <optional>

#include "bindings/quorblet_compass.h"
#include "plugin_system/parts/calibration_dialog.h"

namespace compass {

// Values measured on one axis while the compass is turned, in the device's units of 10 nT.
struct AxisRange {
    int current = 0, minimum = 0, maximum = 0;

    void add(int value);
};

// Centres the axes and scales them to the same length. Returns nothing if an axis has no values yet, or if the result
// is too large for the device, e.g. near a magnet.
std::optional<QuorbletCompass::Calibration> get_calibration(const std::array<AxisRange, 3> &axes);

// The user removes the old calibration, turns the compass into every position and saves the new one.
class Calibration : public CalibrationDialog {
public:
    Calibration(PluginBase &tab, const QuorbletCompass &device);

private:
    void add_table();
    void start_measuring();
    void remove();
    void save();
    void set_removed(bool removed);

    const QuorbletCompass device_;
    std::array<AxisRange, 3> axes_;
    std::array<std::array<QLabel *, 3>, 3> cells_;
    CallbackEmulator *polling_;
    QPushButton *remove_;
    QPushButton *save_;
};

} // namespace compass
