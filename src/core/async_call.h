#pragma once

#include <chrono>
#include <utility>

#include <QObject>
#include <QPointer>
#include <QString>

#include "core/blocking_call.h"

// Device calls block until the device answers, so the GUI thread leaves them to background queues. Each runs one call
// after the other, and their callbacks come back in the same order. What the user wants, such as to stop a motor, runs
// next: questions that wait let it pass. A device tab's calls have a queue of their own, so that a silent device holds
// up nobody else.
//
//     async_call(this, [device] { return device.get_stack_voltage(); },
//                [this](int millivolts) { label_->setText(format_voltage(millivolts / 1000.0)); },
//                [this](const Failure &failure) { label_->setText(failure.text()); });

struct AsyncOptions {
    std::chrono::milliseconds delay{0};
    bool retry = false;       // run a failed call once more before it counts as failed
    bool log_failure = false; // with its stack trace
    QString queue = {};       // its name; a device's is its UID. A queue has a thread while it isn't empty
    bool can_wait = false;    // lets the other calls pass, and doesn't run once context is gone. For questions
};

void async_queue(QPointer<QObject> context, BlockingCall call, AsyncOptions options);

// GUI thread only. function runs on the queue's thread and may not touch a widget; unless it can wait, it runs even if
// context dies meanwhile. The callbacks run in the GUI thread, and only while context lives.
// Each may leave out its argument. A failure that is to have no consequence takes Ignore{}.
template <class F, class R = Ignore, class E = ReportFailure>
void async_call(QObject *context, F function, R on_result = {}, E on_error = {}, AsyncOptions options = {}) {
    async_queue(context, BlockingCall(std::move(function), std::move(on_result), std::move(on_error)), options);
}

// Forgets the calls that are still waiting, and the outcome of the one that is running. For a lost connection.
void async_next_session();

void async_start_thread();
void async_stop_thread(); // runs what was queued before, then joins the threads; later calls never run
