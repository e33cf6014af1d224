#pragma once

#include <functional>

#include <QStringList>

class CoprocessorDevice;
class MainBoardDevice;

// The numbers that tell how well a device is connected.
inline const QStringList HEALTH_METRICS{"SPIQNP ACK Checksum Errors", "SPIQNP Message Checksum Errors",
                                        "SPIQNP Frame Errors", "SPIQNP Overflow Errors"};

// Asks the device for the value of each. Holds no widget, so it may run on any thread. Empty for devices that count
// nothing.
using HealthReader = std::function<QStringList()>;

HealthReader module_health_reader(const CoprocessorDevice &device);

// One count for each port that a module can be attached to, such as "A: 0, B: 3".
HealthReader board_health_reader(const MainBoardDevice &device, const QString &ports);
