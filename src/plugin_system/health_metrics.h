#pragma once

#include <functional>
#include <utility>
#include <vector>

#include <QString>

class CoprocessorDevice;
class MainBoardDevice;

// Name and value of each number that tells how well the device is connected.
using HealthMetrics = std::vector<std::pair<QString, QString>>;

// Asks the device; holds no widget, so it may run on any thread. Empty for devices that count nothing.
using HealthReader = std::function<HealthMetrics()>;

HealthReader module_health_reader(const CoprocessorDevice &device);

// One count for each port that a module can be attached to, such as "A: 0, B: 3".
HealthReader board_health_reader(const MainBoardDevice &device, const QString &ports);
