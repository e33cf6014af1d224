#pragma once

#include <array>
#include <vector>

#include "bindings/quorb_imu.h"
#include "core/imu_calibration_text.h"
#include "plugin_system/parts/tab_dialog.h"

namespace imu {

std::vector<ImuCalibration> read_calibrations(const QuorbIMU &device);
void write_calibrations(const QuorbIMU &device, const std::vector<ImuCalibration> &calibrations);

// Formats a gain: "1000/1012".
QString gain_text(int multiplier, int divisor);

// A table of results with columns for X, Y, Z and optionally the temperature. The cells are empty at first.
class CalibrationTable final : public QWidget {
public:
    CalibrationTable(const QStringList &rows, bool with_temperature);

    void set_text(int row, int column, const QString &text) { labels_[row][column]->setText(text); }
    void show_unknown(); // in all cells

private:
    std::vector<std::vector<QLabel *>> labels_;
};

// Shows the calibration that is stored on the board, and has a page for each way to change it.
class CalibrateWindow final : public TabDialog {
public:
    CalibrateWindow(PluginBase &tab, const QuorbIMU &device);

    void refresh_values();

    const QuorbIMU device;

private:
    void show_values(const std::vector<ImuCalibration> &calibrations);

    CalibrationTable *table_;
};

} // namespace imu
