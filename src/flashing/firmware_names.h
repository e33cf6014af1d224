#pragma once

#include <QString>

// Convert names from the lists of published versions for the user: "imu_v2" to "IMU 2.0".
QString get_quorb_firmware_name(const QString &url_part);
QString get_quorblet_plugin_name(const QString &url_part);
QString get_extension_firmware_name(const QString &url_part);
