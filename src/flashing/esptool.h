#pragma once

#include <functional>

#include <QString>

using PrintHook = std::function<void(const QString &text)>;

// Erases the flash of an ESP32 main board and writes firmware to it. Runs the program "esptool", which has to be
// installed. log gets its output and all errors. name is that of the firmware, such as "ESP32 Quorb firmware 2.0.1".
// Blocks: call it in a job.
void flash_esp32(const QString &port, const QByteArray &firmware, const QString &name, const PrintHook &log);
