#pragma once

#include <memory>
#include <utility>

#include <QObject>

#include "core/blocking_call.h"

// Turns a getter into a periodic callback: while the period is above 0, a dedicated thread calls the getter and
// delivers each result to the GUI thread. A slow device therefore delays only its own values.
class CallbackEmulator : public QObject {
public:
    // The callbacks may omit their argument. log_failure logs each failure with its stack trace.
    template <class G, class R, class E = Ignore>
    CallbackEmulator(QObject *parent, G getter, R on_result, E on_error = {}, bool log_failure = false)
        : QObject(parent),
          call_(std::move(getter), std::move(on_result), std::move(on_error)),
          log_failure_(log_failure) {}
    ~CallbackEmulator() override;

    // GUI thread only. The next call starts at once, even if polling was already running. The period is measured
    // between the starts of two calls. 0 stops polling without waiting for a running call, whose result is dropped.
    void set_period(int milliseconds);

    // Joins the threads that have ended, and returns their number. Also done whenever a new polling thread starts.
    static int join_ended();
    static int thread_count(); // threads not joined yet

    // Stops all polling and joins the threads. Blocks for at most the duration of one device call.
    static void join_all();

    struct Polling;

private:
    const BlockingCall call_;
    const bool log_failure_;
    std::shared_ptr<Polling> polling_; // shared with the latest thread
};
