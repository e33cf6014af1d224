#include "core/numbers.h"
#include "plugin_system/messages.h"
#include "plugin_system/plugins/imu/calibration_page.h"
#include "widgets/readable_color.h"

namespace imu {

namespace {

const QString NOTE =
    "Note: As soon as you click \"Start Calibration\", the current calibration will be deleted. You can "
    "make a backup of the old calibration in the Im/Export tab.";
const QString AXIS_NAMES = "XYZ";

ImuCalibration make_set(int type, std::initializer_list<int> values) {
    ImuCalibration set{type, {}};
    std::ranges::transform(values, set.values.begin(), [](int value) { return checked<int16_t>(value); });
    return set;
}

// Calibrations that don't change the raw values.
ImuCalibration neutral_gain(int type) {
    return make_set(type, {1, 1, 1, 1, 1, 1, 1, 1, 1, 1});
}
ImuCalibration neutral_bias(int type) {
    return make_set(type, {});
}

// The board reports (bias + raw value) * multiplier / divisor.
struct AxisCalibration {
    int multiplier = 0, divisor = 0, bias = 0;

    // Returns the calibration that turns the readings in opposite directions into target and -target.
    static AxisCalibration between(int highest, int lowest, int target) {
        const int bias = floor_div(-highest - lowest, 2);
        return {target, highest + bias, bias};
    }
};

// Calibrates a gain and, unless it has a page of its own, the sensor's bias.
class GainPage : public CalibrationPage {
protected:
    GainPage(CalibrateWindow &window, const Sensor &sensor, int gain_type, std::optional<int> bias_type)
        : CalibrationPage(window, sensor, bias_type ? QStringList{"Gain", "Bias"} : QStringList{"Gain"}),
          gain_type_(gain_type),
          bias_type_(bias_type) {}

    void write_neutral() {
        axes_ = {};
        std::vector<ImuCalibration> sets{neutral_gain(gain_type_)};
        if (bias_type_)
            sets.push_back(neutral_bias(*bias_type_));
        write(sets);
    }

    void set_axis(int axis, const AxisCalibration &calibration) {
        axes_[axis] = calibration;
        table->set_text(0, axis, gain_text(calibration.multiplier, calibration.divisor));
        if (bias_type_)
            table->set_text(1, axis, QString::number(calibration.bias));
    }

    // Tells the user if an axis has measured no difference: the board would divide by 0.
    bool check_axes() const {
        for (int axis = 0; axis < 3; ++axis) {
            if (axes_[axis].divisor != 0)
                continue;
            show_error("IMU Calibration",
                       QString("The %1-axis showed no difference. The calibration was not saved, please measure again.")
                           .arg(AXIS_NAMES[axis]),
                       &window);
            return false;
        }
        return true;
    }

    void save() {
        const auto &[x, y, z] = axes_;
        std::vector<ImuCalibration> sets{
            make_set(gain_type_, {x.multiplier, y.multiplier, z.multiplier, x.divisor, y.divisor, z.divisor})};
        if (bias_type_)
            sets.push_back(make_set(*bias_type_, {x.bias, y.bias, z.bias}));
        write(sets);
    }

    void save_or_start_again() {
        if (check_axes())
            return save();
        table->show_unknown();
        show_step(0);
    }

private:
    const int gain_type_;
    const std::optional<int> bias_type_;
    std::array<AxisCalibration, 3> axes_;
};

class CalibrateAccelerometer final : public GainPage {
public:
    explicit CalibrateAccelerometer(CalibrateWindow &window)
        : GainPage(window, {QuorbIMU::CALLBACK_ACCELERATION, &QuorbIMU::set_acceleration_period},
                   QuorbIMU::CALIBRATION_TYPE_ACCELEROMETER_GAIN, QuorbIMU::CALIBRATION_TYPE_ACCELEROMETER_BIAS) {
        add_step("To calibrate the accelerometer you have to hold the IMU Quorb in different orientations (you will be "
                 "guided through the process). If you want to get good results you should fixate the IMU Quorb on a "
                 "leveled desk in every step, perhaps between two books or similar.\n" +
                     NOTE,
                 "Start Calibration", [this] { write_neutral(); });
        for (int axis = 0; axis < 3; ++axis) {
            add_direction(axis, "Positive", '+', [this, axis](int average) { positive_[axis] = average; });
            add_direction(axis, "Negative", '-', [this, axis](int average) {
                set_axis(axis, AxisCalibration::between(positive_[axis], average, 1000)); // mg
            });
        }
        add_step("Press \"Save Calibration\" to upload the accelerometer calibration data to the IMU Quorb",
                 "Save Calibration", [this] { save_or_start_again(); });
    }

private:
    void add_direction(int axis, const QString &direction, QChar sign, std::function<void(int average)> on_average) {
        const QString others = QString(AXIS_NAMES).remove(axis, 1);
        const QString text = QString("Please hold the IMU Quorb in the following way:\n"
                                     "* %1-axis and %2-axis parallel to the ground\n"
                                     "* %3 %4-axis points to the ground")
                                 .arg(others[0])
                                 .arg(others[1])
                                 .arg(direction)
                                 .arg(AXIS_NAMES[axis]);
        add_step(text, QString("Start %1%2 Calibration").arg(AXIS_NAMES[axis]).arg(sign),
                 [this, axis, on_average = std::move(on_average)] {
                     measure([this, axis, on_average](const Axes &average) {
                         on_average(average[axis]);
                         next_step();
                     });
                 });
    }

    Axes positive_{};
};

class CalibrateMagnetometer final : public GainPage {
public:
    explicit CalibrateMagnetometer(CalibrateWindow &window)
        : GainPage(window, {QuorbIMU::CALLBACK_MAGNETIC_FIELD, &QuorbIMU::set_magnetic_field_period},
                   QuorbIMU::CALIBRATION_TYPE_MAGNETOMETER_GAIN, QuorbIMU::CALIBRATION_TYPE_MAGNETOMETER_BIAS) {
        add_step(
            "The magnetometer calibration should take place in the same location where the IMU Quorb is used later "
            "on. Especially if the IMU Quorb is used near a motor or any other device with a strong magnetic field, "
            "you have to calibrate it \"in place\".\n" +
                NOTE,
            "Start Calibration", [this] {
                highest_ = lowest_ = {};
                write_neutral();
                set_period(1);
            });
        add_step("Now fling your IMU Quorb around until the values shown above stop changing. Make sure that you reach "
                 "every possible orientation at least once.\n"
                 "If you press \"Ready\" the magnetometer calibration will be uploaded",
                 "Ready", [this] {
                     if (!check_axes())
                         return;
                     set_period(0);
                     save();
                 });
    }

    void start() override {
        GainPage::start();
        if (step() == FLINGING)
            set_period(1); // another page has stopped the callback
    }

private:
    static constexpr int FLINGING = 1;

    void take_sample(const Axes &sample) override {
        if (step() != FLINGING)
            return;
        for (int axis = 0; axis < 3; ++axis) {
            highest_[axis] = std::max(highest_[axis], sample[axis]);
            lowest_[axis] = std::min(lowest_[axis], sample[axis]);
            set_axis(axis, AxisCalibration::between(highest_[axis], lowest_[axis], 500));
        }
    }

    Axes highest_{}, lowest_{};
};

class CalibrateGyroscopeBias final : public CalibrationPage {
public:
    explicit CalibrateGyroscopeBias(CalibrateWindow &window)
        : CalibrationPage(window, {QuorbIMU::CALLBACK_ANGULAR_VELOCITY, &QuorbIMU::set_angular_velocity_period},
                          {"Bias Low", "Bias High"}, true) {
        add_step(
            "For the gyroscope bias calibration the IMU Quorb has to lie still for about 5 seconds. As soon as you "
            "press \"Start Calibration\" the calibration will begin.\n"
            "Make sure that the IMU Quorb lies absolutely still during the calibration. Don't make vibrations by "
            "walking around and don't type on your keyboard if possible place the IMU Quorb on another desk. Even "
            "small vibrations can deteriorate this calibration significantly.\n"
            "The gyroscope bias is highly dependent on the temperature, so you have to calibrate the bias two times "
            "with different temperatures. The first measurement should be with a low temperature and the second "
            "with a high one. The temperature difference should be at least 5°C. If you have a temperature where "
            "the IMU Quorb is mostly used, you should use this temperature for one of the sampling points.",
            "Start Calibration Low Temperature",
            [this] { measure_point(0, {neutral_bias(QuorbIMU::CALIBRATION_TYPE_GYROSCOPE_BIAS)}); });
        add_step("Now wait for the temperature to rise. A temperature difference of at least 5°C is recommended.\n"
                 "The calibration will again take 5 seconds and the IMU Quorb needs to lie\nabsolutely still.",
                 "Start Calibration High Temperature", [this] { measure_point(1, {}); });
        add_step("Ready. To save the calibration press \"Save Calibration\" ", "Save Calibration", [this] {
            const auto &[low, high] = points_;
            write({make_set(QuorbIMU::CALIBRATION_TYPE_GYROSCOPE_BIAS,
                            {low.bias[0], low.bias[1], low.bias[2], low.temperature(), high.bias[0], high.bias[1],
                             high.bias[2], high.temperature()})});
        });
    }

    void start() override {
        CalibrationPage::start();
        follow_temperature();
    }
    void stop() override {
        CalibrationPage::stop();
        delete temperature_;
    }

private:
    struct Point {
        Axes bias{};
        int temperature_before = 0, temperature_after = 0;

        int temperature() const { return floor_div(temperature_before + temperature_after, 2); }
    };

    void follow_temperature() {
        delete temperature_;
        temperature_ = window.poll(
            [device = window.device] { return device.get_imu_temperature(); },
            [this](int temperature) { table->set_text(step() == 0 ? 0 : 1, 3, fixed(temperature / 100.0, 2)); }, 1000);
    }

    void measure_point(int row, const std::vector<ImuCalibration> &first_write) {
        delete temperature_;
        show_text("Waiting...");
        run(
            [device = window.device, first_write] {
                const int temperature = device.get_imu_temperature();
                write_calibrations(device, first_write);
                return temperature;
            },
            [this, row](int temperature) {
                points_[row].temperature_before = temperature;
                window.refresh_values();
                measure([this, row](const Axes &average) { end_point(row, average); }, -1);
            });
    }

    void end_point(int row, const Axes &bias) {
        points_[row].bias = bias;
        run([device = window.device] { return device.get_imu_temperature(); },
            [this, row](int temperature) {
                points_[row].temperature_after = temperature;
                for (int axis = 0; axis < 3; ++axis)
                    table->set_text(row, axis, QString::number(points_[row].bias[axis]));
                next_step();
                if (row == 0 && is_selected())
                    follow_temperature();
            });
    }

    std::array<Point, 2> points_;            // at a low and at a high temperature
    QPointer<CallbackEmulator> temperature_; // null while it isn't polled
};

class CalibrateGyroscopeGain final : public GainPage {
public:
    explicit CalibrateGyroscopeGain(CalibrateWindow &window)
        : GainPage(window, {QuorbIMU::CALLBACK_ANGULAR_VELOCITY, &QuorbIMU::set_angular_velocity_period},
                   QuorbIMU::CALIBRATION_TYPE_GYROSCOPE_GAIN, {}) {
        add_step("To calibrate the gyroscope gain you need to rotate the IMU Quorb with precise speeds, this is only "
                 "possible with suitable machinery. <font color=\"" +
                     readable_name("red") +
                     "\">We highly recommend hat you keep the factory "
                     "calibration here.</font><br/>" +
                     NOTE,
                 "Start Calibration", [this] { write_neutral(); });
        for (int axis = 0; axis < 3; ++axis) {
            add_step(QString("Turn IMU Quorb 45°/s around %1-axis.").arg(AXIS_NAMES[axis]),
                     QString("Start %1 Calibration").arg(AXIS_NAMES[axis]), [this, axis] {
                         measure([this, axis](const Axes &average) {
                             set_axis(axis, {647, std::abs(average[axis])}); // 45 °/s
                             next_step();
                         });
                     });
        }
        add_step("Ready. Press \"Save Calibration\" to upload the new calibration.", "Save Calibration",
                 [this] { save_or_start_again(); });
    }
};

} // namespace

std::vector<CalibrationPage *> add_measuring_pages(CalibrateWindow &window, QTabWidget &tabs) {
    std::vector<CalibrationPage *> pages;
    const auto add = [&](CalibrationPage *page, const QString &title) {
        tabs.addTab(page, title);
        pages.push_back(page);
    };
    add(new CalibrateAccelerometer(window), "Accelerometer");
    add(new CalibrateMagnetometer(window), "Magnetometer");
    add(new CalibrateGyroscopeBias(window), "Gyroscope Bias");
    add(new CalibrateGyroscopeGain(window), "Gyroscope Gain");
    return pages;
}

} // namespace imu
