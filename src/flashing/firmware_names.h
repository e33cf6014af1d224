#pragma once

#include <QString>

// How users read the names in the lists of published versions: "imu_v2" is "IMU 2.0".
QString get_quorb_firmware_name(const QString &url_part);
QString get_quorblet_plugin_name(const QString &url_part);
QString get_extension_firmware_name(const QString &url_part);
