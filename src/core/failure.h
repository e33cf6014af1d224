#pragma once

#include <exception>
#include <functional>
#include <thread>
#include <utility>

#include <QString>

#include "core/stack_trace.h"

// A caught exception and its stack trace. Can be passed to other threads.
struct Failure {
    std::exception_ptr exception;
    StackTrace trace; // where it was thrown

    static Failure current(); // call it in a catch block

    QString text() const;          // "Not connected (-8)"
    bool is_error() const;         // the protocol's Error. Anything else from a device call is a bug in this program
    bool is(int error_code) const; // the protocol's Error with this code
    QString summary() const;       // "Error: Not connected (-8)"
    QString report() const;        // the stack trace, then the summary
};

void report_current_exception() noexcept;

// Runs f and returns true. If f throws, reports the exception and returns false. Use it wherever Qt, a thread or a
// third-party library calls our code.
template <class F> bool guard(F &&f) noexcept {
    try {
        std::forward<F>(f)();
        return true;
    } catch (...) {
        report_current_exception();
        return false;
    }
}

// Starts a thread. Use it for all threads, so that exceptions and stack overflows are reported. name (at most 15 bytes)
// appears in crash reports.
std::thread start_thread(const char *name, std::function<void()> body);

// Gives the calling thread a separate stack for signal handlers. Called by start_thread() and ExceptionReporter.
void use_signal_stack();
