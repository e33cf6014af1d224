#pragma once

#include <exception>
#include <functional>
#include <thread>
#include <utility>

#include <QString>

#include "core/stack_trace.h"

// What a catch block knows of an exception. It may travel to another thread.
struct Failure {
    std::exception_ptr exception;
    StackTrace trace; // of the throw

    static Failure current(); // inside a catch block

    QString text() const;          // "Not connected (-8)"
    bool is_error() const;         // the protocol's Error: the device didn't do it. Anything else is a fault of ours
    bool is(int error_code) const; // the protocol's Error with this code
    QString summary() const;       // "Error: Not connected (-8)"
    QString report() const;        // the stack trace, then the summary
};

void report_current_exception() noexcept;

// Runs f wherever Qt, a thread or a foreign library calls our code. An exception goes to the crash reporter
// and makes the result false.
template <class F> bool guard(F &&f) noexcept {
    try {
        std::forward<F>(f)();
        return true;
    } catch (...) {
        report_current_exception();
        return false;
    }
}

// Every thread of the program starts here: what its body throws is reported, its name (at most 15 bytes)
// stands in crash reports, and even its stack overflow can be told.
std::thread start_thread(const char *name, std::function<void()> body);

// Gives the calling thread the stack on which signal handlers run. start_thread() does it; main() must.
void use_signal_stack();
