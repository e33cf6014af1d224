#pragma once

#include "simulator/device_rules.h"
#include "simulator/event_loop.h"
#include "simulator/packet_server.h"
#include "simulator/payload_json.h"

class SimulatedDevice;

// Sends the periodic callbacks of a device, with the periods and thresholds that clients have configured.
class CallbackSchedule {
public:
    explicit CallbackSchedule(SimulatedDevice &device) : device_(device) {}

    // Has to be called when an answer of getter changes, which may be the configuration of a callback or its value.
    void changed(const FunctionInfo &getter, const Bytes &arguments);

    void clear() { running_.clear(); }

private:
    using Rule = DeviceRules::PeriodicCallback;

    struct Running {
        Bytes arguments; // the channel, if there are several
        json settings;
        EventLoop::Clock::duration period;
        bool only_changes;
        EventLoop::Timer timer{};
        Bytes last{};
        bool waiting = false; // nothing to send at the end of the last period, so the next change is sent at once
    };
    using Key = std::pair<const Rule *, Bytes>;

    void configure(const Rule &rule, const Bytes &arguments);
    void start_timer(const Rule &rule, Running &running);
    void tick(const Rule &rule, Running &running);
    Bytes get_values(const Rule &rule, const Bytes &arguments) const;

    SimulatedDevice &device_;
    std::map<Key, Running> running_;
};
