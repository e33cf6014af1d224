#pragma once

#include <atomic>
#include <functional>
#include <memory>

#include <nlohmann/json.hpp>

#include "bindings/fair_mutex.h"
#include "data_logger/device_specs.h"
#include "data_logger/logger_timer.h"

// Sees to it that a device has the options of its entry. It loses them when it restarts, which nobody tells while the
// connection is down. One that ran on keeps what it has counted, and the outputs that somebody has switched.
class OptionKeeper {
public:
    // ask throws Error if the device isn't there.
    OptionKeeper(const KindSpec &kind, std::shared_ptr<const Device> device, std::function<void(const Device &)> ask);

    const KindSpec &kind() const { return kind_; }
    const std::shared_ptr<const Device> &device() const { return device_; }

    // Of several entries for one device, the last one counts. Call it before start().
    void set_entry(const nlohmann::json &entry) { entry_ = &entry; }

    // On a thread of its own, since each call to an absent device takes a second.
    void start();
    void stop() { timer_.stop(); }

    void doubt() { ++doubts_; } // the device may have restarted
    void check() { timer_.hurry(); }

    // Comes back when the device has its options, as far as it takes them. Returns whether that took time. Throws Error
    // if the device doesn't answer.
    bool ensure();

private:
    void apply();
    void warn(const std::string &reason);

    const KindSpec &kind_;
    const std::shared_ptr<const Device> device_;
    const std::function<void(const Device &)> ask_;
    const nlohmann::json *entry_ = nullptr;

    std::atomic<int> doubts_ = 1, settled_ = 0; // equal while the device has its options
    FairMutex mutex_;                           // held while they are applied
    bool was_applied_ = false, has_warned_ = false;
    std::atomic<int> failures_ = 0;
    std::pair<int, std::string> last_error_;
    LoggerTimer timer_; // ends first
};
