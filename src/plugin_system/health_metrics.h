#pragma once

#include <functional>

#include <QStringList>

class CoprocessorDevice;
class MainBoardDevice;

// Names of the link error counters.
inline const QStringList HEALTH_METRICS{"SPIQNP ACK Checksum Errors", "SPIQNP Message Checksum Errors",
                                        "SPIQNP Frame Errors", "SPIQNP Overflow Errors"};

// Reads the values of all HEALTH_METRICS from the device. Uses no widgets, so it may run on any thread. Empty for
// devices without these counters.
using HealthReader = std::function<QStringList()>;

HealthReader module_health_reader(const CoprocessorDevice &device);

// Each value lists the counts of all module ports, such as "A: 0, B: 3".
HealthReader board_health_reader(const MainBoardDevice &device, const QString &ports);
