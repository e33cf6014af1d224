#include "data_logger/logger_timer.h"

#include <algorithm>

// The clock overflows before 1e10 seconds.
LoggerTimer::LoggerTimer(double interval_s, std::function<void()> sample)
    : interval_(std::clamp(interval_s, 0.0, 1e9)), sample_(std::move(sample)) {}

LoggerTimer::~LoggerTimer() {
    stop();
    if (thread_.joinable())
        thread_.join();
}

void LoggerTimer::start() {
    if (interval_.count() > 0)
        thread_ = std::thread(&LoggerTimer::run, this);
}

void LoggerTimer::hurry() {
    std::lock_guard lock(mutex_);
    hurried_ = true;
    changed_.notify_all();
}

void LoggerTimer::stop() {
    std::lock_guard lock(mutex_);
    stopping_ = true;
    changed_.notify_all();
}

bool LoggerTimer::join_until(Clock::time_point deadline) {
    if (!thread_.joinable())
        return true;
    std::unique_lock lock(mutex_);
    if (!changed_.wait_until(lock, deadline, [this] { return ended_; }))
        return false;
    lock.unlock();
    thread_.join();
    return true;
}

void LoggerTimer::run() {
    auto interval = std::chrono::duration_cast<Clock::duration>(interval_);
    auto start = Clock::now();
    std::unique_lock lock(mutex_);
    while (!wait_until(lock, start + interval)) {
        start = Clock::now();
        lock.unlock();
        sample_();
        lock.lock();
    }
    ended_ = true;
    changed_.notify_all();
}

bool LoggerTimer::wait_until(std::unique_lock<std::mutex> &lock, Clock::time_point time) {
    // Waiting for a time in the past would still yield the processor.
    if (Clock::now() < time)
        changed_.wait_until(lock, time, [this] { return hurried_ || stopping_; });
    hurried_ = false;
    return stopping_;
}
