#pragma once

#include "core/failure.h"

// Takes every exception that no code handles. Without a reporter they are only printed.
class ExceptionReporter {
public:
    static void report(const Failure &failure) noexcept; // any thread, returns at once
};
