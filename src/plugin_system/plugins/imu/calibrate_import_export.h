#pragma once

#include <functional>
#include <vector>

#include <QPlainTextEdit>

#include "core/imu_calibration_text.h"

namespace imu {

class CalibrateWindow;

// Exports and imports the board's calibration as an editable text, and restores the factory calibration.
class CalibrateImportExport final : public QWidget {
public:
    explicit CalibrateImportExport(CalibrateWindow &window);

private:
    void export_calibration();
    void import_calibration();
    void restore_factory_calibration();
    void apply_factory_calibration(const QByteArray &file);

    // Writes the calibrations, then shows success or failure in a message box with this title.
    void write(const std::vector<ImuCalibration> &calibrations, const QString &title, const QString &success,
               const QString &failure);

    CalibrateWindow &window_;
    QPlainTextEdit *text_;
};

} // namespace imu
