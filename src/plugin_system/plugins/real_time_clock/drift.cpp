#include "plugin_system/plugins/real_time_clock/drift.h"

#include <chrono>
#include <cmath>
#include <condition_variable>
#include <mutex>
#include <numeric>
#include <random>

#include "bindings/error.h"
#include "core/job.h"
#include "core/numbers.h"

namespace real_time_clock {

constexpr size_t HISTORY_SIZE = 600;
constexpr double RETRY_AFTER = 0.1; // in seconds, like all times here

LocalClock make_local_clock() {
    return {
        .now =
            [] {
                const auto now = std::chrono::system_clock::now().time_since_epoch();
                return std::chrono::duration<double>(now).count();
            },
        .sleep =
            [](double seconds) {
                std::mutex mutex;
                std::unique_lock lock(mutex);
                std::condition_variable_any().wait_for(lock, job_token(), std::chrono::duration<double>(seconds),
                                                       [] { return false; });
            },
        .random =
            [generator = std::mt19937(std::random_device()())](double minimum, double maximum) mutable {
                return std::uniform_real_distribution(minimum, maximum)(generator);
            },
    };
}

void measure_drift(const std::function<double()> &read_clock, const LocalClock &local, const DriftListener &listener) {
    struct Reading {
        double waited; // for lost answers
        double local, clock;
        double spent; // until the answer arrived
    };
    const auto read = [&] {
        for (const double begin = local.now();;) {
            check_job();
            const double now = local.now(); // excludes the wait for lost answers, which isn't drift
            try {
                const double clock = read_clock();
                return Reading{now - begin, now, clock, local.now() - now};
            } catch (const Error &) {
                listener.timed_out();
                local.sleep(RETRY_AFTER);
            }
        }
    };
    const auto warn_unless = [&](bool sound, const QString &event, double seconds) {
        if (!sound)
            listener.warned(QString("Measurement might be tainted by %1: %2 seconds").arg(event, fixed(seconds, 3)));
    };

    const Reading first = read();
    for (Reading last = first;;) {
        // A random interval, so that the readings don't always hit the same point between two steps of a clock.
        const double target = local.random(0.95, 1.45), asleep = local.now();
        local.sleep(target);
        check_job();
        const double slept = local.now() - asleep;
        warn_unless(slept >= target - 0.1 && slept <= target + 0.5, "abnormal sleep", slept);

        const Reading next = read();
        const double passed = last.spent + slept + next.waited;
        const double local_time = next.local - last.local, clock_time = next.clock - last.clock;
        warn_unless(local_time >= target - 0.1 && local_time <= passed + 0.25, "Local Clock jump", local_time);
        warn_unless(clock_time >= target - 0.1 && clock_time <= passed + next.spent + 0.25, "Real-Time Clock jump",
                    clock_time);
        listener.measured(next.local - first.local, next.clock - first.clock);
        last = next;
    }
}

void DriftHistory::add(double ppm) {
    ppm_.push_back(ppm);
    if (ppm_.size() > HISTORY_SIZE)
        ppm_.pop_front();
}

double DriftHistory::mean() const {
    return ppm_.empty() ? 0 : std::accumulate(ppm_.begin(), ppm_.end(), 0.0) / double(ppm_.size());
}

double DriftHistory::standard_deviation() const {
    const double mean = this->mean();
    double squares = 0;
    for (const double ppm : ppm_)
        squares += (ppm - mean) * (ppm - mean);
    return ppm_.empty() ? 0 : std::sqrt(squares / double(ppm_.size()));
}

} // namespace real_time_clock
