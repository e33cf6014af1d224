#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include <QString>

// The innermost frames of a thread's stack, as addresses. Taking one costs microseconds and no memory;
// functions, files and lines are looked up only when somebody wants to read them.
class StackTrace {
public:
    // Of the calling thread, without that many innermost functions. Safe in a signal handler.
    static StackTrace here(int skipped_functions = 0) noexcept;

    // Where the exception that is being handled was thrown.
    static StackTrace of_current_exception() noexcept;

    // Without what lies below the handler that Qt has called. A click by mouse and one by keyboard then look the same.
    StackTrace of_handler() const;

    QString text() const; // one line for each function, the innermost first

    // Writes the same lines without taking memory from the heap, for a process that is about to die.
    // Names stay mangled; demangle_all() translates them for the reader.
    void write_to(int file_descriptor) const noexcept;

private:
    std::array<std::uintptr_t, 64> frames_{};
    std::size_t size_ = 0;
};

QString demangle(const QString &name);     // of a function or a type
QString demangle_all(const QString &text); // each function name in it
