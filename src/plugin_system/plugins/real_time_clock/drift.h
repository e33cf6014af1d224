#pragma once

#include <functional>
#include <vector>

#include <QString>

namespace real_time_clock {

// What a measurement takes from this computer.
struct LocalClock {
    std::function<double()> now; // in seconds
    std::function<void(double seconds)> sleep;
    std::function<double(double minimum, double maximum)> random;
};
LocalClock make_local_clock(); // whose sleep ends with the job that it is called in

struct DriftListener {
    std::function<void(double local_seconds, double clock_seconds)> measured; // since the start
    std::function<void(const QString &text)> warned;
    std::function<void()> timed_out; // a reading, which is repeated
};

// Reads a clock about once a second, and tells how much time has passed by it and by this computer. Goes on until its
// job is stopped.
void measure_drift(const std::function<double()> &read_clock, const LocalClock &local, const DriftListener &listener);

// The latest deviations.
class DriftHistory {
public:
    void add(double ppm);
    double mean() const;
    double spread() const; // standard deviation

private:
    std::vector<double> ppm_;
    size_t oldest_ = 0; // once it is full
};

} // namespace real_time_clock
