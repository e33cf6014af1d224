#include "core/exception_reporter.h"

#include <cstdio>

void ExceptionReporter::report(const Failure &failure) noexcept {
    std::fprintf(stderr, "%s\n", qUtf8Printable(failure.report()));
}
