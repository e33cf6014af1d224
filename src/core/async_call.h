#pragma once

#include <chrono>
#include <utility>

#include <QObject>
#include <QPointer>
#include <QString>

#include "core/blocking_call.h"

// Runs device calls on background queues, since they block until the device answers. Each queue runs its commands one
// at a time, and their callbacks arrive in the same order. A read begins while no command is queued or running. Later
// commands, such as stopping a motor, don't wait for its answer unless they also expect one from this device. Each
// device tab has its own queue, so that a silent device doesn't hold up the others.
//
//     async_call(this, [device] { return device.get_stack_voltage(); },
//                [this](int millivolts) { label_->setText(format_voltage(millivolts / 1000.0)); },
//                [this](const Failure &failure) { label_->setText(failure.text()); });

struct AsyncOptions {
    std::chrono::milliseconds delay{0};
    bool retry = false;       // retry a failed call once before reporting the failure
    bool log_failure = false; // including the stack trace
    QString queue = {};       // name; device tabs use the device's UID. A queue has a thread only while it has calls
    bool can_wait = false;    // low priority, for reads: all other calls run first. Dropped once context is destroyed
};

void async_queue(QPointer<QObject> context, BlockingCall call, AsyncOptions options);

// GUI thread only. function runs on the queue's thread and must not touch widgets. Unless can_wait is set, it runs even
// if context has been destroyed. The callbacks run in the GUI thread, and only while context exists. They may omit
// their argument. Pass Ignore{} to ignore failures.
template <class F, class R = Ignore, class E = ReportFailure>
void async_call(QObject *context, F function, R on_result = {}, E on_error = {}, AsyncOptions options = {}) {
    async_queue(context, BlockingCall(std::move(function), std::move(on_result), std::move(on_error)), options);
}

// Drops the queued calls and the results of running ones. For a lost connection.
void async_next_session();

void async_start_thread(); // accepts calls again after async_stop_thread()
void async_stop_thread();  // runs all queued calls, then joins the threads; later calls are dropped
