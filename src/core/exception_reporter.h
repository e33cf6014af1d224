#pragma once

#include <functional>
#include <memory>
#include <stop_token>
#include <thread>

#include <QByteArray>
#include <QStringList>

#include "core/failure.h"

class ReportQueue;

// Shows every exception that no code handles in a report window, which runs in a process of its own while this
// one goes on. The user decides whether the same error is shown again and whether this program ends.
//
// main() makes the reporter before the application object, in the main thread; from then on fatal signals are
// reported too. The application object's notify() runs its base class's within guard(), as a net for what
// escapes a slot:
//
//     bool QuorbViewer::notify(QObject *receiver, QEvent *event) {
//         bool handled = false;
//         guard([&] { handled = QApplication::notify(receiver, event); });
//         return handled;
//     }
//
// Without a reporter exceptions are only printed.
class ExceptionReporter {
public:
    // Shows a report and waits for its window's exit code: bit 0 means "show this error again", bit 1 "quit". Doesn't
    // wait longer than until the reporter's end.
    using Window = std::function<int(const QByteArray &report, const std::stop_token &end)>;

    // arguments: of the program, without its name. The window gets them as well.
    explicit ExceptionReporter(const QStringList &arguments);
    explicit ExceptionReporter(Window window); // for tests: another window, and no signals
    ~ExceptionReporter();

    static void report(const Failure &failure) noexcept; // any thread, returns at once

    // For what prevents the start of the program: waits until the user has closed the window.
    void show_fatal(const Failure &failure) const;

private:
    const Window window_;
    const std::shared_ptr<ReportQueue> queue_;
    std::thread thread_;
};
