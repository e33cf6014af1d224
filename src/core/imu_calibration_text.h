#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include <QString>
#include <QUrl>

// Text format in which the IMU's calibration is displayed, edited, and stored on the download server.

// A calibration record as sent to the device: new value = (bias + raw value) * multiplier / divisor.
//   0, 2, 4  gain of accelerometer, magnetometer, gyroscope: multiplier x, y, z, divisor x, y, z
//   1, 3     bias of accelerometer, magnetometer: x, y, z
//   5        bias of the gyroscope: x, y, z and the low temperature, x, y, z and the high temperature
struct ImuCalibration {
    int type;
    std::array<std::int16_t, 10> values; // unused ones are 0
    bool operator==(const ImuCalibration &) const = default;
};

// Returns the records in text order. Throws std::invalid_argument with the reason if there are none or if one of them
// can't be parsed.
std::vector<ImuCalibration> parse_imu_calibration(const QString &text);

QString format_imu_calibration(const std::vector<ImuCalibration> &calibrations);

// Returns the download URL of the device's factory calibration.
QUrl get_imu_calibration_url(const QString &uid);
