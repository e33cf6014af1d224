#pragma once

#include <memory>
#include <string>
#include <vector>

#include <nlohmann/json.hpp>

#include "data_logger/device_specs.h"

class DataLogger;
class LoggerTimer;
class OptionKeeper;

// A device entry of the configuration. Reads the values of the device and turns them into samples.
class DeviceImpl {
public:
    // Entries with the same UID and kind share one device object and its keeper.
    DeviceImpl(const nlohmann::json &entry, OptionKeeper &keeper, DataLogger &engine);

    // Creates a timer for each value of the entry. The timers aren't started yet.
    std::vector<std::unique_ptr<LoggerTimer>> create_timers();

private:
    void sample(const ValueSpec &value) const;
    void send_reading(const ValueSpec &value, const std::string &time, const Reading &reading) const;
    void send(const std::string &time, const std::string &variable, const std::string &raw,
              const std::string &unit) const;
    void send_error(const std::string &time, const std::string &variable, const std::string &where,
                    const std::string &text) const;

    const nlohmann::json &entry_;
    OptionKeeper &keeper_;
    const KindSpec &kind_;
    const Device &device_;
    DataLogger &engine_;
    const std::string uid_;
};
