#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

// Takes samples at a fixed interval, on its own thread. The first one follows after a whole interval. If a sample takes
// longer than the interval, the next one starts at once, and the missed ones are skipped.
class LoggerTimer {
public:
    using Clock = std::chrono::steady_clock;

    // An interval of 0 disables the timer. sample must not throw.
    LoggerTimer(double interval_s, std::function<void()> sample);
    ~LoggerTimer(); // stops and joins

    void start();
    bool is_running() const { return thread_.joinable(); }
    void hurry(); // takes the next sample now
    void stop();  // does not wait for a sample that is being taken
    // Returns false if a sample is still running at the deadline.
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
