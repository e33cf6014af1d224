#pragma once

#include <functional>
#include <vector>

#include <QPlainTextEdit>

#include "core/imu_calibration_text.h"

namespace imu {

class CalibrateWindow;

// The board's calibration as a text, to keep, edit and load again; and the one that the maker measured.
class CalibrateImportExport final : public QWidget {
public:
    explicit CalibrateImportExport(CalibrateWindow &window);

private:
    void export_calibration();
    void import_calibration();
    void restore_factory_calibration();
    void apply_factory_calibration(const QByteArray &file);

    // Tells the outcome in a box with the title.
    void write(const std::vector<ImuCalibration> &calibrations, const QString &title, const QString &success,
               const QString &failure);

    CalibrateWindow &window_;
    QPlainTextEdit *text_;
};

} // namespace imu
