#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

// Takes a sample every interval, on a thread of its own, the first one after a whole interval. A sample that takes
// longer than that is followed at once by the next; what was missed is not made up for.
class LoggerTimer {
public:
    using Clock = std::chrono::steady_clock;

    // An interval of 0 means never. The function must not throw.
    LoggerTimer(double interval_s, std::function<void()> sample);
    ~LoggerTimer(); // stops and joins

    void start();
    bool is_running() const { return thread_.joinable(); }
    void hurry(); // takes the next sample now
    void stop();  // does not wait for a sample that is being taken
    // Whether the last sample was done by then.
    bool join_until(Clock::time_point deadline);

private:
    void run();
    bool wait_until(std::unique_lock<std::mutex> &lock, Clock::time_point time); // true when stopping

    const std::chrono::duration<double> interval_;
    const std::function<void()> sample_;
    std::mutex mutex_;
    std::condition_variable changed_;
    bool hurried_ = false, stopping_ = false, ended_ = false;
    std::thread thread_;
};
