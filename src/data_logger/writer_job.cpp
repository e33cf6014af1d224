#include "data_logger/writer_job.h"

#include <utility>

#include "data_logger/event_logger.h"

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
    if (samples_.size() >= QUEUE_LIMIT && !std::exchange(was_full_, true)) {
        lock.unlock();
        EventLogger::warning(name_ + " Can't keep up, sampling waits for it");
        lock.lock();
    }
    taken_.wait(lock, [this] { return samples_.size() < QUEUE_LIMIT || ended_; });
    if (ended_)
        return;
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
            sink_->write(sample);
    }
    sink_->close();
}

std::vector<CSVData> WriterJob::take_samples() {
    std::unique_lock lock(mutex_);
    added_.wait(lock, [this] { return !samples_.empty() || stopping_; });
    taken_.notify_all();
    return std::exchange(samples_, {});
}
