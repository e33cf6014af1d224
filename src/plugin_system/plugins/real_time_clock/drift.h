#pragma once

#include <deque>
#include <functional>

#include <QString>

namespace real_time_clock {

// Functions that measure_drift() needs from this computer. Tests replace them.
struct LocalClock {
    std::function<double()> now; // in seconds
    std::function<void(double seconds)> sleep;
    std::function<double(double minimum, double maximum)> random;
};
LocalClock make_local_clock(); // its sleep ends early when the calling job is stopped

struct DriftListener {
    std::function<void(double local_seconds, double clock_seconds)> measured; // since the first reading
    std::function<void(const QString &text)> warned;
    std::function<void()> timed_out; // called for each lost reading, before the retry
};

// Reads a clock about once a second, and reports how much time has passed according to it and to this computer. Runs
// until its job is stopped.
void measure_drift(const std::function<double()> &read_clock, const LocalClock &local, const DriftListener &listener);

// Statistics of the latest deviations.
class DriftHistory {
public:
    void add(double ppm);
    double mean() const;
    double standard_deviation() const;

private:
    std::deque<double> ppm_;
};

} // namespace real_time_clock
