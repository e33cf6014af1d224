#pragma once

#include <memory>
#include <utility>

#include <QObject>

#include "core/blocking_call.h"

// Turns a getter into a periodic callback: while the period is above 0, a thread of its own calls the getter
// and brings each result to the GUI thread. A slow device delays only its own values.
class CallbackEmulator : public QObject {
public:
    // The callbacks may leave out their argument. log_failure logs each failure with its stack trace.
    template <class G, class R, class E = Ignore>
    CallbackEmulator(QObject *parent, G getter, R on_result, E on_error = {}, bool log_failure = false)
        : QObject(parent),
          call_(std::move(getter), std::move(on_result), std::move(on_error)),
          log_failure_(log_failure) {}
    ~CallbackEmulator() override;

    // GUI thread only. The first call follows at once, also after a change; the period runs from the start of
    // one call to the start of the next. 0 stops without waiting for a running call, whose result is dropped.
    void set_period(int milliseconds);

    // Frees the threads that have ended since, which the next start of any polling does by itself. Returns how many.
    static int join_ended();
    static int thread_count(); // of those that are left

    // Ends all polling of the program and waits for its threads, at most as long as a device call may take.
    static void join_all();

    struct Polling;

private:
    const BlockingCall call_;
    const bool log_failure_;
    std::shared_ptr<Polling> polling_; // of the latest thread
};
