#pragma once

#include <vector>

#include <QString>

#include "core/stack_trace.h"

struct ThreadStack {
    int id;
    QString name; // "main" for the main thread, empty for an unnamed one
    StackTrace trace;
};

// Returns the current stack traces of all threads. Each thread is interrupted by a signal, so its blocking system calls
// may fail with EINTR and must be retried. Must not be called concurrently.
std::vector<ThreadStack> active_threads();

int current_thread_id();
QString thread_name(int id);
