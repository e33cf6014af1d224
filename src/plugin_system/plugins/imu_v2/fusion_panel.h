#pragma once

#include <array>
#include <functional>

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "widgets/plot_value.h"

class DetachedView;
class PluginBase;

namespace imu {
class OrientationView;
}

namespace imu_v2 {

constexpr int VALUE_COUNT = 23;

struct Reading {
    std::array<int, VALUE_COUNT> values; // in the order in which they are shown
    int calibration_status;              // two bits each: magnetometer, accelerometer, gyroscope, system
};

// A device that fuses the data of its sensors: names, 3D model, and the calls that both generations have.
struct FusionDevice {
    QString full_name; // e.g. "IMU Quorb 2.0"
    QString short_name;
    QString kind;
    std::function<Reading()> read;
    std::function<bool()> save_calibration;
};

template <class Dev> FusionDevice make_fusion_device(const Dev &device, const QString &short_name) {
    const auto read = [device] {
        const auto data = device.get_all_data();
        Reading reading{{}, data.calibration_status};
        auto value = reading.values.begin();
        const auto append = [&](const auto &numbers) { value = std::ranges::copy(numbers, value).out; };
        append(data.acceleration);
        append(data.magnetic_field);
        append(data.angular_velocity);
        append(data.euler_angle);
        append(data.quaternion);
        append(data.linear_acceleration);
        append(data.gravity_vector);
        *value = data.temperature;
        return reading;
    };
    return {Dev::DEVICE_DISPLAY_NAME, short_name, Dev::DEVICE_URL_PART, read,
            [device] { return device.save_calibration(); }};
}

// Shows all values of a FusionDevice, each with a small plot, and its 3D model, which can be detached.
class FusionPanel : public QWidget {
public:
    FusionPanel(PluginBase &tab, const FusionDevice &device);

    void add_control(QWidget *control);

private:
    QWidget *make_value_table(PluginBase &tab);
    void show_reading(const Reading &reading);

    std::array<CurveValueWrapper, VALUE_COUNT> values_;
    std::array<QLabel *, VALUE_COUNT> labels_;
    imu::OrientationView *view_;
    DetachedView *detached_view_;
    QPushButton *clear_graphs_;
    QVBoxLayout *controls_;
    bool show_values_ = false; // toggles: values are shown for every second reading, the model for each
};

} // namespace imu_v2
