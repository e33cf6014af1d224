#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "data_logger/sample.h"

// Takes samples from many threads and writes them into one sink on a thread of its own.
class WriterJob {
public:
    // A sink that can't keep up lets so many samples wait; then whoever adds one waits too. While it fails, those
    // beyond the limit are lost.
    static constexpr size_t QUEUE_LIMIT = 100'000;

    WriterJob(const std::string &name, std::unique_ptr<SampleSink> sink, const char *error_prefix = " ");
    ~WriterJob(); // stops and joins

    void start();
    void add(const CSVData &sample); // dropped when the sink could not be opened
    void stop();                     // the thread ends once everything is written, or the sink fails
    void join();

private:
    void run();
    void write_samples();
    void write(const CSVData &sample);
    bool wait_for_retry(); // false when the job shall end
    void end_failure(const char *how);
    std::vector<CSVData> take_samples(); // none when the job shall end

    const std::string name_; // "[Job:CSV-Writer]"
    const char *const error_prefix_;
    const std::unique_ptr<SampleSink> sink_;

    std::mutex mutex_;
    std::condition_variable added_, taken_;
    std::vector<CSVData> samples_;
    bool stopping_ = false, ended_ = false, was_full_ = false;
    bool failing_ = false, given_up_ = false; // set by the job's own thread
    size_t lost_ = 0;
    std::thread thread_;
};
