#pragma once

#include "simulator/behaviour.h"

// A clock that its crystal drives, which is never quite right.
class CrystalClock {
public:
    using Seconds = std::function<double()>; // true ones

    CrystalClock(double fast_ppm, Seconds seconds)
        : fast_ppm_(fast_ppm), seconds_(std::move(seconds)), last_(seconds_()) {}

    // In milliseconds since 2000, always whole hundredths of a second.
    int64_t get_timestamp() {
        const double now = seconds_();
        since_set_ += (now - std::exchange(last_, now)) * (1 + (fast_ppm_ - 2.17 * offset_) / 1e6);
        return (set_to_ + int64_t(since_set_ * 1000)) / 10 * 10;
    }
    void set_timestamp(int64_t milliseconds) {
        set_to_ = milliseconds;
        last_ = seconds_();
        since_set_ = 0;
    }
    void set_offset(int offset) { // above 0 it slows the clock down
        get_timestamp();
        offset_ = offset;
    }

private:
    const double fast_ppm_;
    const Seconds seconds_;
    int64_t set_to_ = 0;
    double since_set_ = 0, last_; // in seconds
    int offset_ = 0;
};

// Tests that have no hours to wait equip the device again, with a time of their own.
void equip_clock(SimulatedDevice &device, double fast_ppm, CrystalClock::Seconds seconds);
inline void equip_clock(SimulatedDevice &device) {
    equip_clock(device, 8.7, [&device] { return device.seconds(); });
}
