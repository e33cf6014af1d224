#pragma once

#include <functional>
#include <stdexcept>

#include <QStringList>

using PrintHook = std::function<void(const QString &text)>;

// A flasher has failed. What it printed before that tells more.
class ESPToolError : public std::runtime_error {
public:
    ESPToolError(const QString &kind, const QString &text) : std::runtime_error(text.toStdString()), kind(kind) {}
    const QString kind;
};

// A flasher for ESP32 chips, run with the arguments of "esptool". The file "[firmware]" stands for the image.
using ESPTool = std::function<void(const QStringList &arguments, const QByteArray &firmware, const PrintHook &print)>;

// The published one, as a process beside this program. It has to be installed; the error tells how. Use it in a job.
void run_esptool(const QStringList &arguments, const QByteArray &firmware, const PrintHook &print);

// Erases a main board and writes its firmware. All that happens, failures included, goes to the log. The name is the
// firmware's: "IMU Quorb firmware 2.0.1".
void flash_esp32(const ESPTool &tool, const QString &port, const QByteArray &firmware, const QString &name,
                 const PrintHook &log);
