#include "plugin_system/plugins/imu/calibration_page.h"

#include <QVBoxLayout>

#include "core/numbers.h"
#include "widgets/controls.h"

namespace imu {

constexpr int NUM_AVG = 5000; // samples per measurement

CalibrationPage::CalibrationPage(CalibrateWindow &window, const Sensor &sensor, const QStringList &rows,
                                 bool with_temperature)
    : window(window),
      table(new CalibrationTable(rows, with_temperature)),
      sensor_(sensor),
      text_(new QLabel),
      button_(new QPushButton) {
    table->show_unknown();
    text_->setObjectName("label_text");
    text_->setWordWrap(true);
    text_->setAlignment(Qt::AlignTop);
    button_->setObjectName("button_calibrate");
    ignore_double_clicks(button_);
    connect(button_, &QPushButton::clicked, this, [this] { steps_[step_].clicked(); });
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(table);
    layout->addWidget(button_);
    layout->addWidget(text_, 1);
}

void CalibrationPage::start() {
    selected_ = true;
    window.tab.on_callback(sensor_.callback, [page = QPointer(this)](int x, int y, int z) {
        if (page)
            page->take_sample({x, y, z});
    });
}

void CalibrationPage::stop() {
    selected_ = false;
    set_period(0);
    if (measurement_)
        show_step(step_); // the user has to repeat an interrupted measurement
}

void CalibrationPage::add_step(const QString &text, const QString &button, std::function<void()> clicked) {
    steps_.push_back({text, button, std::move(clicked)});
    if (steps_.size() == 1)
        show_step(0);
}

void CalibrationPage::show_step(int step) {
    const bool starts_again = step < std::exchange(step_, step);
    measurement_.reset();
    text_->setText(steps_[step].text);
    button_->setText(steps_[step].button);
    if (starts_again)
        button_->setEnabled(true); // without the focus: another key press would replace the calibration just saved
    else
        enable_keeping_focus(button_, true);
}

void CalibrationPage::write(const std::vector<ImuCalibration> &calibrations) {
    run([device = window.device, calibrations] { write_calibrations(device, calibrations); },
        [this] {
            window.refresh_values();
            table->show_unknown();
            next_step();
        });
}

void CalibrationPage::measure(std::function<void(const Axes &average)> on_average, int sign) {
    // Samples that arrive before the answer belong to an earlier measurement.
    run([device = window.device, sensor = sensor_] { (device.*sensor.set_period)(1); },
        [this, on_average = std::move(on_average), sign] {
            if (selected_)
                measurement_ = {on_average, sign};
            else
                show_step(step_);
        });
}

void CalibrationPage::set_period(uint32_t period) {
    window.queue([device = window.device, sensor = sensor_, period] { (device.*sensor.set_period)(period); }, Ignore{},
                 OnFailure::report);
}

void CalibrationPage::take_sample(const Axes &sample) {
    if (!measurement_)
        return;
    if (measurement_->count % 50 == 0) // more often would be unreadable
        text_->setText(QString("Calibrating: %1/%2").arg(measurement_->count).arg(NUM_AVG));
    for (size_t i = 0; i < sample.size(); ++i)
        measurement_->sums[i] += measurement_->sign * sample[i];
    if (++measurement_->count < NUM_AVG)
        return;

    const Measurement measurement = *std::exchange(measurement_, {});
    set_period(0);
    Axes average;
    for (size_t i = 0; i < average.size(); ++i)
        average[i] = int(floor_div<qint64>(measurement.sums[i], NUM_AVG));
    measurement.on_average(average);
}

} // namespace imu
