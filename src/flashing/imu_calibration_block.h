#pragma once

#include <QByteArray>
#include <QString>

// The factory calibration of an IMU Quorb as its firmware reads it from the flash, made of the text that the maker's
// server keeps. Throws std::invalid_argument or std::out_of_range with the reason, unless the text has the records 0 to
// 5, once each and in order: another order would give the sensor wrong numbers.
QByteArray pack_imu_calibration(const QString &text);
