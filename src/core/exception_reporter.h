#pragma once

#include <functional>
#include <memory>
#include <stop_token>
#include <thread>

#include <QByteArray>
#include <QStringList>

#include "core/failure.h"

class ReportQueue;

// Shows every unhandled exception in a report window, which runs in its own process while this one continues. The user
// decides whether to show the same error again, and whether to quit this program.
//
// main() creates the reporter in the main thread, before the application object. From then on, fatal signals are
// reported, too. The application's notify() must call its base class in guard(), in case a slot throws:
//
//     bool QuorbViewer::notify(QObject *receiver, QEvent *event) {
//         bool handled = false;
//         guard([&] { handled = QApplication::notify(receiver, event); });
//         return handled;
//     }
//
// Without a reporter, exceptions are only printed.
class ExceptionReporter {
public:
    // Shows a report and returns the exit code of its window: bit 0 means "show this error again", bit 1 "quit". Must
    // return early when end is requested.
    using Window = std::function<int(const QByteArray &report, const std::stop_token &end)>;

    // arguments are those of the program, without its name. The window's process gets them, too.
    explicit ExceptionReporter(const QStringList &arguments);
    explicit ExceptionReporter(Window window); // for tests: custom window, no signal handlers
    ~ExceptionReporter();

    static void report(const Failure &failure) noexcept; // any thread, returns at once

    // For errors that prevent the program from starting. Blocks until the user closes the window.
    void show_fatal(const Failure &failure) const;

private:
    const Window window_;
    const std::shared_ptr<ReportQueue> queue_;
    std::thread thread_;
};
