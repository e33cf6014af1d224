#pragma once

#include <atomic>
#include <functional>
#include <memory>

#include <nlohmann/json.hpp>

#include "bindings/fair_mutex.h"
#include "data_logger/device_specs.h"
#include "data_logger/logger_timer.h"

// Makes sure that a device has the options of its entry. The device loses them when it restarts, which can go unnoticed
// while the connection is down. If it hasn't restarted, its counters and switched outputs are left alone.
class OptionKeeper {
public:
    // check_device must throw Error if the device doesn't answer or is of another kind.
    OptionKeeper(const KindSpec &kind, std::shared_ptr<const Device> device,
                 std::function<void(const Device &)> check_device);

    const KindSpec &kind() const { return kind_; }
    const std::shared_ptr<const Device> &device() const { return device_; }

    // If several entries have the same device, the last one counts. Call it before start().
    void set_entry(const nlohmann::json &entry) { entry_ = &entry; }

    // Applies the options on a separate thread, since each call to an absent device takes a second to time out.
    void start();
    void stop() { timer_.stop(); }

    void suspect_restart() { ++suspected_restarts_; } // the device may have restarted while the connection was down

    // Blocks until the device has its options, except for those that it refuses. Returns the number of restarts so far:
    // if two calls return the same one, the device has had its options all the time between them. Throws Error if the
    // device doesn't answer or is of another kind.
    int ensure();
    void ensure_soon() { timer_.hurry(); } // on the keeper's own thread

private:
    int restarts() const; // known and possible ones
    void apply();
    void warn(const std::string &reason);

    const KindSpec &kind_;
    const std::shared_ptr<const Device> device_;
    const std::function<void(const Device &)> check_device_;
    const nlohmann::json *entry_ = nullptr;

    std::atomic<int> suspected_restarts_ = 0;
    std::atomic<int> settled_ = -1; // equals restarts() while the device has its options
    FairMutex mutex_;               // held while the options are applied
    bool was_applied_ = false, has_warned_ = false;
    std::atomic<int> failures_ = 0;
    std::pair<int, std::string> last_error_;
    LoggerTimer timer_; // destroyed first: its thread uses the other members
};
