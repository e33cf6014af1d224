#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "data_logger/sample.h"

// Queues samples from any thread, and writes them to a sink on its own thread.
class WriterJob {
public:
    // Maximum length of the queue. When it is full, add() blocks until the sink catches up. If the sink is failing,
    // add() drops the sample instead.
    static constexpr size_t QUEUE_LIMIT = 100'000;

    WriterJob(const std::string &name, std::unique_ptr<SampleSink> sink, const char *error_prefix = " ");
    ~WriterJob(); // stops and joins

    void start();
    void add(const CSVData &sample); // no-op if the sink could not be opened
    void stop();                     // ends the thread when all samples are written, or the sink fails
    void join();

private:
    void run();
    void write_samples();
    void write(const CSVData &sample);
    void begin_failure(const char *reason);
    bool wait_for_retry(); // returns false if the job has to end
    void end_failure(const char *how);
    std::vector<CSVData> take_samples(); // blocks; returns none if the job has to end

    const std::string name_; // "[Job:CSV-Writer]"
    const char *const error_prefix_;
    const std::unique_ptr<SampleSink> sink_;

    std::mutex mutex_;
    std::condition_variable added_, taken_;
    std::vector<CSVData> samples_;
    bool stopping_ = false, ended_ = false, was_full_ = false;
    bool failing_ = false, given_up_ = false; // set only by the job's thread
    size_t lost_ = 0;
    std::thread thread_;
};
