#pragma once

#include <array>
#include <functional>
#include <optional>

#include <QTabWidget>

#include "plugin_system/plugins/imu/calibrate_window.h"

namespace imu {

using Axes = std::array<int, 3>;

// Guides the user through the calibration of one sensor. Each step has a text and a button, whose click does something
// with the board and then leads to the next step; the last one leads back to the first.
class CalibrationPage : public QWidget {
public:
    virtual void start(); // the page has been selected
    virtual void stop();  // another one has been selected

protected:
    struct Sensor {
        Callback<int16_t, int16_t, int16_t> callback; // with raw values
        void (QuorbIMU::*set_period)(Checked<uint32_t>) const;
    };

    CalibrationPage(CalibrateWindow &window, const Sensor &sensor, const QStringList &rows,
                    bool with_temperature = false);

    void add_step(const QString &text, const QString &button, std::function<void()> clicked);
    void show_step(int step);
    void show_text(const QString &text) { text_->setText(text); }
    void next_step() { show_step((step_ + 1) % int(steps_.size())); }
    int step() const { return step_; }
    bool is_selected() const { return selected_; }

    // Runs the call while the button is disabled. If it fails, the step stays.
    template <class F, class R> void run(F call, R on_result) {
        button_->setEnabled(false);
        window.queue(std::move(call), std::move(on_result), OnFailure::report, [this] { show_step(step_); });
    }
    // Writes the sets, shows what the board has now, forgets the results and goes on with the next step.
    void write(const std::vector<ImuCalibration> &calibrations);
    // Takes thousands of samples, which lasts some seconds. on_average gets their average and leads to the next step.
    void measure(std::function<void(const Axes &average)> on_average, int sign = 1);

    void set_period(uint32_t period);
    virtual void take_sample(const Axes &sample);

    CalibrateWindow &window;
    CalibrationTable *const table;

private:
    struct Step {
        QString text, button;
        std::function<void()> clicked;
    };
    struct Measurement {
        std::function<void(const Axes &average)> on_average;
        int sign;
        std::array<qint64, 3> sums{};
        int count = 0;
    };

    const Sensor sensor_;
    std::vector<Step> steps_;
    int step_ = 0;
    bool selected_ = false;
    std::optional<Measurement> measurement_; // that is running
    QLabel *text_;
    QPushButton *button_;
};

// In the order of the tabs.
std::vector<CalibrationPage *> add_measuring_pages(CalibrateWindow &window, QTabWidget &tabs);

} // namespace imu
