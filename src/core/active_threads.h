#pragma once

#include <vector>

#include <QString>

#include "core/stack_trace.h"

struct ThreadStack {
    int id;
    QString name; // "main" for the first thread, empty when nobody has named it
    StackTrace trace;
};

// What every thread of the process is doing now. Each is interrupted by a signal for that, so blocking system
// calls may return EINTR and must be repeated. One call at a time.
std::vector<ThreadStack> active_threads();

int current_thread_id();
QString thread_name(int id);
