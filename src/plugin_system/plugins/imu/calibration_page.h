#pragma once

#include <array>
#include <functional>
#include <optional>

#include <QTabWidget>

#include "plugin_system/plugins/imu/calibrate_window.h"
#include "widgets/controls.h"

namespace imu {

using Axes = std::array<int, 3>;

// Guides the user through the calibration of one sensor. Each step has a text and a button, which runs an action on the
// board and then continues with the next step. The last step leads back to the first.
class CalibrationPage : public QWidget {
public:
    virtual void start(); // called when the page is selected
    virtual void stop();  // called when another measuring page is selected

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

    // Disables the button and queues the call. If that fails, the user can repeat the step.
    template <class F, class R> void run(F call, R on_result) {
        enable_keeping_focus(button_, false);
        window.queue(std::move(call), std::move(on_result), OnFailure::report, [this] { show_step(step_); });
    }
    // Writes the calibrations, shows what the board has now, clears the results and continues with the next step.
    void write(const std::vector<ImuCalibration> &calibrations);
    // Averages thousands of samples, which takes some seconds. on_average gets the result and has to call next_step().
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
    std::optional<Measurement> measurement_; // nullopt if none is running
    QLabel *text_;
    QPushButton *button_;
};

// Adds the pages to the tabs, and returns them in the same order.
std::vector<CalibrationPage *> add_measuring_pages(CalibrateWindow &window, QTabWidget &tabs);

} // namespace imu
