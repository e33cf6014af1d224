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

// Long work beside the window, such as a download or flashing, on a thread of its own:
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
//     job_.request_stop(); // nothing of the job reaches the window any more

std::stop_source start_job(QPointer<QObject> context, BlockingCall call);

// GUI thread only. Exactly one of the callbacks runs, in the GUI thread; none if context is gone by then or the job was
// stopped. Each may leave out its argument. The death of context alone doesn't stop the work: it may be a write.
template <class F, class R = Ignore, class E = ReportFailure>
std::stop_source run_job(QObject *context, F function, R on_result = {}, E on_error = {}) {
    return start_job(context, BlockingCall(std::move(function), std::move(on_result), std::move(on_error)));
}

struct JobStopped {}; // no std::exception, so that nobody takes it for a failure

// Throws that inside a stopped job, to end it there. Call it wherever the job may be left: between two pages, not in
// one.
void check_job();

// Of the job that calls it, for what can wait long by itself. Elsewhere nobody can request a stop.
std::stop_token job_token();

// Makes a function for the job to call, such as its progress: f then runs in the GUI thread, in the order of the calls,
// while context lives and the job isn't stopped.
template <class F> auto in_gui_thread(QObject *context, F f) {
    return [context = QPointer<QObject>(context), f = std::make_shared<F>(std::move(f))](auto... arguments) {
        deliver(context, [f, job = job_token(), arguments...] {
            if (!job.stop_requested())
                (*f)(arguments...);
        });
    };
}

// Lets a job ask the user something, and waits for the answer: ask(promise) shows the question in the GUI thread, and
// keeps the promise until it has an answer. If context or the question is gone before, the job fails. On another thread
// use a QPointer that was made in the GUI thread, as for deliver().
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

void wait_for_jobs(); // stops all, and waits until they have ended
