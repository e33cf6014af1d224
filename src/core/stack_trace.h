#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include <QString>

// The innermost frames of a thread's stack, as addresses. Capturing them takes microseconds and allocates no memory;
// functions, files and lines are looked up only when the trace is printed.
class StackTrace {
public:
    // Captures the calling thread's stack, minus the innermost skipped_functions frames. Safe in a signal handler.
    static StackTrace here(int skipped_functions = 0) noexcept;

    // Returns where the exception that is being handled was thrown.
    static StackTrace of_current_exception() noexcept;

    QString text() const; // one line for each function, the innermost first

    // Writes text() without allocating heap memory, for a crashing process. Names stay mangled, see demangle_all().
    void write_to(int file_descriptor) const noexcept;

private:
    std::array<std::uintptr_t, 64> frames_{};
    std::size_t size_ = 0;
};

QString demangle(const QString &name);     // name of a function or type
QString demangle_all(const QString &text); // replaces all mangled names in text
