#include "plugin_system/plugins/imu/calibrate_window.h"

#include <QGridLayout>
#include <QTabWidget>

#include "plugin_system/plugins/imu/calibrate_import_export.h"
#include "plugin_system/plugins/imu/calibration_page.h"
#include "widgets/controls.h"

namespace imu {

std::vector<ImuCalibration> read_calibrations(const QuorbIMU &device) {
    std::vector<ImuCalibration> calibrations;
    for (int type = QuorbIMU::CALIBRATION_TYPE_ACCELEROMETER_GAIN; type <= QuorbIMU::CALIBRATION_TYPE_GYROSCOPE_BIAS;
         ++type)
        calibrations.push_back({type, device.get_calibration(type)});
    return calibrations;
}

void write_calibrations(const QuorbIMU &device, const std::vector<ImuCalibration> &calibrations) {
    for (const auto &[type, values] : calibrations)
        device.set_calibration(type, values);
}

QString gain_text(int multiplier, int divisor) {
    return QString("%1/%2").arg(multiplier).arg(divisor);
}

CalibrationTable::CalibrationTable(const QStringList &rows, bool with_temperature) {
    QStringList columns{"X", "Y", "Z"};
    if (with_temperature)
        columns += "Temperature";
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->addWidget(new QLabel("Type"), 0, 0);
    for (int column = 0; column < columns.size(); ++column) {
        grid->addWidget(new QLabel(columns[column]), 0, 1 + column);
        grid->setColumnStretch(1 + column, 1);
    }
    for (const QString &row : rows) {
        auto &labels = labels_.emplace_back();
        grid->addWidget(new QLabel(row), int(labels_.size()), 0);
        for (const QString &column : columns) {
            labels.push_back(named(new QLabel, row + column));
            grid->addWidget(labels.back(), int(labels_.size()), int(labels.size()));
        }
    }
}

void CalibrationTable::show_unknown() {
    for (const auto &labels : labels_) {
        for (QLabel *label : labels)
            label->setText("?");
    }
}

CalibrateWindow::CalibrateWindow(PluginBase &tab, const QuorbIMU &device)
    : TabDialog(tab, "IMU Calibration"),
      device(device),
      table_(
          new CalibrationTable({"Accelerometer Gain:", "Accelerometer Bias:", "Magnetometer Gain:",
                                "Magnetometer Bias:", "Gyroscope Gain:", "Gyroscope Bias Low:", "Gyroscope Bias High:"},
                               true)) {
    // Makes the board confirm calibrations, so that the user is told if it rejects one.
    device.set_response_expected(QuorbIMU::FUNCTION_SET_CALIBRATION, true);

    auto *pages = new QTabWidget;
    pages->setUsesScrollButtons(false); // the window is wide enough for all
    const std::vector<CalibrationPage *> measuring_pages = add_measuring_pages(*this, *pages);
    pages->addTab(new CalibrateImportExport(*this), "Import/Export");
    connect(pages, &QTabWidget::currentChanged, this,
            [measuring_pages, started = measuring_pages.front()](int selected) mutable {
                if (selected >= int(measuring_pages.size()))
                    return; // the previous page keeps running
                // Stop only the previous page: the two gyroscope pages share a callback, which stop() would end.
                if (CalibrationPage *before = std::exchange(started, measuring_pages[selected]); before != started)
                    before->stop();
                started->start();
            });
    measuring_pages.front()->start();

    auto *close = named(new QPushButton("Close"));
    connect(close, &QPushButton::clicked, this, &QDialog::close);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(table_);
    layout->addWidget(new QLabel("Calibrate:"));
    layout->addWidget(pages, 1);
    layout->addWidget(close, 0, Qt::AlignRight);
    connect(this, &TabDialog::opened, this, &CalibrateWindow::refresh_values);
}

void CalibrateWindow::refresh_values() {
    read([device = device] { return read_calibrations(device); }, [this](const auto &values) { show_values(values); });
}

void CalibrateWindow::show_values(const std::vector<ImuCalibration> &calibrations) {
    const auto show = [this](int row, int column, int value) { table_->set_text(row, column, QString::number(value)); };
    for (const auto &[type, values] : calibrations) {
        const int row = type; // the last type has two rows
        for (int i = 0; i < 3; ++i) {
            if (type % 2 == 0)
                table_->set_text(row, i, gain_text(values[i], values[3 + i]));
            else
                show(row, i, values[i]);
        }
        if (type == QuorbIMU::CALIBRATION_TYPE_GYROSCOPE_BIAS) {
            show(row, 3, values[3]);
            for (int i = 0; i < 4; ++i)
                show(row + 1, i, values[4 + i]);
        }
    }
}

} // namespace imu
