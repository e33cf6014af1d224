#pragma once

#include "simulator/device_rules.h"
#include "simulator/event_loop.h"
#include "simulator/packet_server.h"
#include "simulator/payload_json.h"

class SimulatedDevice;

// Sends a device's callbacks by the periods and thresholds that clients configured.
class CallbackSchedule {
public:
    explicit CallbackSchedule(SimulatedDevice &device) : device_(device) {}

    // An answer of the getter has changed: a setting of a callback, or a value that one carries.
    void changed(const FunctionInfo &getter, const Bytes &arguments);

    void clear() { running_.clear(); }

private:
    using Rule = DeviceRules::PeriodicCallback;

    struct Running {
        Bytes arguments; // the channel, where there are several
        json settings;
        EventLoop::Clock::duration period;
        bool only_changes;
        EventLoop::Timer timer{};
        Bytes last{};
        bool waiting = false; // the last period passed without a reason to fire, so the next change fires at once
    };
    using Key = std::pair<const Rule *, Bytes>;

    void configure(const Rule &rule, const Bytes &arguments);
    void start_timer(const Rule &rule, Running &running);
    void tick(const Rule &rule, Running &running);
    Bytes get_values(const Rule &rule, const Bytes &arguments) const;

    SimulatedDevice &device_;
    std::map<Key, Running> running_;
};
