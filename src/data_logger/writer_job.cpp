#include "data_logger/writer_job.h"

#include <utility>

#include "data_logger/event_logger.h"

using namespace std::chrono_literals;

WriterJob::WriterJob(const std::string &name, std::unique_ptr<SampleSink> sink, const char *error_prefix)
    : name_("[Job:" + name + "]"), error_prefix_(error_prefix), sink_(std::move(sink)) {}

WriterJob::~WriterJob() {
    stop();
    join();
}

void WriterJob::start() {
    thread_ = std::thread(&WriterJob::run, this);
}

void WriterJob::add(const CSVData &sample) {
    std::unique_lock lock(mutex_);
    if (samples_.size() >= QUEUE_LIMIT && !failing_ && !std::exchange(was_full_, true)) {
        lock.unlock();
        EventLogger::warning(name_ + " Cannot keep up, so sampling slows down");
        lock.lock();
    }
    taken_.wait(lock, [this] { return samples_.size() < QUEUE_LIMIT || failing_ || ended_; });
    if (ended_)
        return;
    if (samples_.size() >= QUEUE_LIMIT) {
        ++lost_;
        return;
    }
    samples_.push_back(sample);
    if (samples_.size() == 1)
        added_.notify_one();
}

void WriterJob::stop() {
    std::lock_guard lock(mutex_);
    stopping_ = true;
    added_.notify_one();
}

void WriterJob::join() {
    if (thread_.joinable())
        thread_.join();
}

void WriterJob::run() {
    EventLogger::debug(name_ + " Started");
    try {
        write_samples();
        EventLogger::debug(name_ + " Finished");
    } catch (const std::exception &exception) {
        EventLogger::critical(name_ + error_prefix_ + exception.what());
    }
    std::lock_guard lock(mutex_);
    ended_ = true;
    samples_ = {};
    taken_.notify_all();
}

void WriterJob::write_samples() {
    sink_->open();
    for (auto samples = take_samples(); !samples.empty(); samples = take_samples()) {
        for (const CSVData &sample : samples)
            write(sample);
    }
    if (given_up_)
        end_failure("Stopped");
    sink_->close();
}

// Retries every second, since failures may be temporary, such as a full disk. Gives up soon after stop().
void WriterJob::write(const CSVData &sample) {
    bool is_last_try = false;
    while (!given_up_) {
        try {
            sink_->write(sample);
            if (failing_)
                end_failure("Resumed");
            return;
        } catch (const std::exception &exception) {
            if (!failing_)
                begin_failure(exception.what());
        }
        given_up_ = std::exchange(is_last_try, !wait_for_retry());
    }
    std::lock_guard lock(mutex_);
    ++lost_;
}

void WriterJob::begin_failure(const char *reason) {
    std::unique_lock lock(mutex_);
    failing_ = true; // add() now drops samples instead of waiting for room
    taken_.notify_all();
    lock.unlock();
    EventLogger::critical(name_ + error_prefix_ + reason);
}

bool WriterJob::wait_for_retry() {
    std::unique_lock lock(mutex_);
    return !added_.wait_for(lock, 1s, [this] { return stopping_; });
}

void WriterJob::end_failure(const char *how) {
    std::unique_lock lock(mutex_);
    failing_ = false;
    size_t lost = std::exchange(lost_, 0);
    lock.unlock();
    EventLogger::warning(name_ + " " + how + ", " + std::to_string(lost) + " samples were lost");
}

std::vector<CSVData> WriterJob::take_samples() {
    std::unique_lock lock(mutex_);
    added_.wait(lock, [this] { return !samples_.empty() || stopping_; });
    taken_.notify_all();
    return std::exchange(samples_, {});
}
