#pragma once

#include <functional>

#include <QString>

using PrintHook = std::function<void(const QString &text)>;

// Erases an ESP32 main board and writes its firmware, with the published flasher "esptool". That is a process beside
// this program, and has to be installed. All that happens, failures included, goes to the log. The name is the
// firmware's: "IMU Quorb firmware 2.0.1". Blocks: call it in a job.
void flash_esp32(const QString &port, const QByteArray &firmware, const QString &name, const PrintHook &log);
