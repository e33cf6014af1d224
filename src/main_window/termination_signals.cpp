#include "main_window/termination_signals.h"

static constexpr const char *ASKED_TO_END = "SIGINT or SIGTERM";

#ifdef Q_OS_WIN

#include <windows.h>

#include "core/deliver.h"

namespace {

QPointer<QObject> receiver;
std::function<void(const char *)> handle;

BOOL WINAPI handle_console_event(DWORD) {
    deliver(receiver, [] { handle(ASKED_TO_END); });
    Sleep(INFINITE); // the process ends when this function returns
    return TRUE;
}

} // namespace

TerminationSignals::TerminationSignals(QObject *parent, std::function<void(const char *)> handler) : QObject(parent) {
    receiver = this;
    handle = std::move(handler);
    SetConsoleCtrlHandler(handle_console_event, TRUE);
}

TerminationSignals::~TerminationSignals() {
    SetConsoleCtrlHandler(handle_console_event, FALSE);
}

#else

#include <csignal>

#include <fcntl.h>
#include <unistd.h>

#include <QSocketNotifier>

namespace {

int signal_pipe[2];

// A signal handler may do next to nothing, so the event loop does the work.
void handle_signal(int signal) {
    const char number = char(signal);
    [[maybe_unused]] const auto written = write(signal_pipe[1], &number, 1);
}

void set_handler(void (*handler)(int)) {
    for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
        // "nohup" ignores SIGHUP, so that the program survives when its terminal is closed.
        if (std::signal(signal, handler) == SIG_IGN && signal == SIGHUP)
            std::signal(signal, SIG_IGN);
    }
}

} // namespace

TerminationSignals::TerminationSignals(QObject *parent, std::function<void(const char *)> handler) : QObject(parent) {
    if (pipe2(signal_pipe, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    auto *notifier = new QSocketNotifier(signal_pipe[0], QSocketNotifier::Read, this);
    connect(notifier, &QSocketNotifier::activated, this, [notifier, handler = std::move(handler)] {
        notifier->setEnabled(false);
        char signal = 0;
        [[maybe_unused]] const auto got = read(signal_pipe[0], &signal, 1);
        handler(signal == SIGHUP ? "SIGHUP" : ASKED_TO_END);
    });
    set_handler(handle_signal);
}

TerminationSignals::~TerminationSignals() {
    set_handler(SIG_DFL);
    close(signal_pipe[0]);
    close(signal_pipe[1]);
}

#endif
