#pragma once

#include <QByteArray>
#include <QString>

// Converts the factory calibration of an IMU Quorb from the text on the manufacturer's server to the block that the
// firmware reads from the flash. Throws std::invalid_argument or std::out_of_range with the reason unless the text has
// the records 0 to 5, once each and in order: the sensor would misinterpret any other order.
QByteArray pack_imu_calibration(const QString &text);
