#pragma once

#include <chrono>
#include <future>
#include <memory>
#include <stop_token>
#include <utility>

#include <QObject>
#include <QPointer>

#include "core/blocking_call.h"
#include "core/deliver.h"

// Runs a long operation, such as a download or flashing, on its own thread:
//
//     job_ = run_job(
//         this,
//         [device, firmware, progress = in_gui_thread(this, [this](int page) { bar_->setValue(page); })] {
//             for (int page = 0; page < firmware.pages(); page++) {
//                 check_job();
//                 device.write_page(page, firmware.page(page));
//                 progress(page);
//             }
//         },
//         [this] { label_->setText("Done"); }, [this](const Failure &failure) { label_->setText(failure.text()); });
//     ...
//     job_.request_stop(); // from now on, none of the job's callbacks run

std::stop_source start_job(QPointer<QObject> context, BlockingCall call);

// GUI thread only. Exactly one callback runs, in the GUI thread, or none if context has been destroyed or the job was
// stopped. Callbacks may omit their argument. Destroying context doesn't stop the job: it may be writing to a device.
template <class F, class R = Ignore, class E = ReportFailure>
std::stop_source run_job(QObject *context, F function, R on_result = {}, E on_error = {}) {
    return start_job(context, BlockingCall(std::move(function), std::move(on_result), std::move(on_error)));
}

struct JobStopped {}; // not a std::exception, so that no handler mistakes it for a failure

// Throws JobStopped if the calling job has been stopped. Call it wherever the job can safely be aborted: between two
// pages, not within one.
void check_job();

// Returns the calling job's stop token, for long blocking operations. Outside of jobs, no stop is ever requested.
std::stop_token job_token();

// Wraps f so that a job can call it, e.g. to show its progress. f then runs in the GUI thread, in the order of the
// calls, while context exists and the job isn't stopped.
template <class F> auto in_gui_thread(QObject *context, F f) {
    return [context = QPointer<QObject>(context), f = std::make_shared<F>(std::move(f))](auto... arguments) {
        deliver(context, [f, job = job_token(), arguments...] {
            if (!job.stop_requested())
                (*f)(arguments...);
        });
    };
}

// Asks the user a question, and blocks the job until it is answered. ask(promise) shows the question in the GUI thread;
// the answer is stored in promise. If context or promise is destroyed first, the job fails. The QPointer must have been
// created in the GUI thread, as for deliver().
template <class Answer, class F> Answer ask_user(const QPointer<QObject> &context, F ask) {
    auto promise = std::make_shared<std::promise<Answer>>();
    std::future<Answer> answer = promise->get_future();
    deliver(context, [ask = std::move(ask), promise = std::exchange(promise, {}), job = job_token()] {
        if (!job.stop_requested())
            ask(promise);
    });
    while (answer.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready)
        check_job();
    return answer.get();
}

// Lets the calling job clean up on its device: it is stopped before the connection is closed.
void require_clean_up();

// Stops the jobs that have called require_clean_up(). Returns true if any of them is still running, including those
// that the user has cancelled. Before disconnecting, repeat it until it returns false.
bool begin_clean_ups();

// Calls begin_clean_ups(), and blocks until all stopped jobs have ended, but not longer than time_limit.
void finish_clean_ups(std::chrono::milliseconds time_limit);

void wait_for_jobs(); // stops all jobs and joins their threads
