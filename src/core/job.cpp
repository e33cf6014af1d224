#include "core/job.h"

#include <algorithm>
#include <atomic>
#include <stdexcept>
#include <thread>
#include <vector>

namespace {

struct Job {
    std::stop_source stop;
    std::atomic<bool> ended = false, requires_clean_up = false;
    std::thread thread;
};

thread_local Job *current_job = nullptr; // null outside of jobs

// Jobs whose threads haven't been joined yet. GUI thread only.
std::vector<std::unique_ptr<Job>> &jobs() {
    static auto &jobs = *new std::vector<std::unique_ptr<Job>>;
    return jobs;
}

std::function<void()> outcome_of(const BlockingCall &call) {
    try {
        return call.run();
    } catch (const JobStopped &) {
        return [] {};
    } catch (...) {
        return [on_error = call.on_error, failure = Failure::current()] { on_error(failure); };
    }
}

} // namespace

std::stop_source start_job(QPointer<QObject> context, BlockingCall call) {
    if (!context)
        throw std::invalid_argument("A job needs a context object");
    std::erase_if(jobs(), [](const auto &job) {
        if (job->ended)
            job->thread.join();
        return !job->thread.joinable();
    });

    Job &job = *jobs().emplace_back(std::make_unique<Job>());
    job.thread = start_thread("job", [&job, context, call = std::move(call)]() mutable {
        current_job = &job;
        auto outcome = outcome_of(call);
        // The call is passed along, so that everything its callbacks captured is destroyed in the GUI thread.
        deliver(context, [call = std::move(call), outcome = std::move(outcome), stopped = job_token()] {
            if (!stopped.stop_requested())
                outcome();
        });
        job.ended = true;
    });
    return job.stop;
}

void check_job() {
    if (job_token().stop_requested())
        throw JobStopped();
}

std::stop_token job_token() {
    return current_job ? current_job->stop.get_token() : std::stop_token();
}

void require_clean_up() {
    if (current_job)
        current_job->requires_clean_up = true;
}

bool begin_clean_ups() {
    bool is_running = false;
    for (const auto &job : jobs()) {
        if (job->requires_clean_up && !job->ended) {
            job->stop.request_stop();
            is_running = true;
        }
    }
    return is_running;
}

void finish_clean_ups(std::chrono::milliseconds time_limit) {
    begin_clean_ups();
    const auto is_ending = [](const auto &job) { return job->stop.stop_requested() && !job->ended; };
    const auto end = std::chrono::steady_clock::now() + time_limit;
    while (std::ranges::any_of(jobs(), is_ending) && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
}

void wait_for_jobs() {
    do {
        for (const auto &job : jobs())
            job->stop.request_stop();
        for (const auto &job : jobs())
            job->thread.join();
        jobs().clear();
        async_event_handler(); // destroys their results, whose destructors may stop other work, such as a data logger
    } while (!jobs().empty()); // other deliveries may have started new jobs
}
