#pragma once

#include "simulator/behaviour.h"

// A clock with a crystal that runs slightly fast or slow.
class CrystalClock {
public:
    using Seconds = std::function<double()>; // the exact time

    CrystalClock(double fast_ppm, Seconds seconds)
        : fast_ppm_(fast_ppm), seconds_(std::move(seconds)), last_(seconds_()) {}

    // Milliseconds since 2000, with a resolution of 10 ms.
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
    void set_offset(int offset) { // positive values slow the clock down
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

// Tests call this again with their own time source, so that they don't have to wait for hours.
void equip_clock(SimulatedDevice &device, double fast_ppm, CrystalClock::Seconds seconds);
inline void equip_clock(SimulatedDevice &device) {
    equip_clock(device, 8.7, [&device] { return device.seconds(); });
}
