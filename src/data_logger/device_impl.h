#pragma once

#include <memory>
#include <string>
#include <vector>

#include <nlohmann/json.hpp>

#include "data_logger/device_specs.h"

class DataLogger;
class LoggerTimer;

// One device entry of the configuration: turns what the device says into samples.
class DeviceImpl {
public:
    // Entries with the same UID and kind share one device object.
    DeviceImpl(const nlohmann::json &entry, const KindSpec &kind, std::shared_ptr<const Device> device,
               DataLogger &engine);

    // One for each value of the entry, not started yet.
    std::vector<std::unique_ptr<LoggerTimer>> create_timers();

    // A failure is in the event log.
    void apply_options();
    bool has_options() const { return has_options_; } // as far as we know

    bool is_there() const; // asks the device

    const KindSpec &kind() const { return kind_; }
    const std::shared_ptr<const Device> &device() const { return device_; }

private:
    void sample(const ValueSpec &value) const;
    void send_reading(const ValueSpec &value, const std::string &time, const Reading &reading) const;
    void send(const std::string &time, const std::string &variable, const std::string &raw,
              const std::string &unit) const;
    void send_error(const std::string &time, const std::string &variable, const std::string &where,
                    const std::string &text) const;

    const nlohmann::json &entry_;
    const KindSpec &kind_;
    const std::shared_ptr<const Device> device_;
    DataLogger &engine_;
    const std::string uid_;
    bool has_options_ = false;
};
