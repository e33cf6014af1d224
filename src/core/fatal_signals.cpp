#include "core/fatal_signals.h"

#include <atomic>
#include <cstdio>
#include <cstring>
#include <exception>
#include <vector>

#include <signal.h>
#include <unistd.h>

#include <QFile>

#include "core/failure.h"

namespace {

constexpr int FATAL_SIGNALS[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

// Prepared in advance, because a signal handler must not allocate memory.
std::vector<QByteArray> report_words;
std::vector<char *> report_arguments;
char uncaught_exception[2048];

void write_text(int file_descriptor, const char *text) {
    [[maybe_unused]] const auto written = write(file_descriptor, text, std::strlen(text));
}

void show_report_window(int standard_input) {
    dup2(standard_input, STDIN_FILENO);
    close_range(STDERR_FILENO + 1, ~0u, 0); // including connections, which must end with the program
    execv(report_arguments[0], report_arguments.data());
    _exit(127);
}

// Runs in a forked process, so that the program itself can end at once.
void write_report(const char *kind, const StackTrace &trace) {
    for (const int signal : FATAL_SIGNALS)
        ::signal(signal, SIG_DFL);
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    alarm(60); // in case of a deadlock: another thread may have held a mutex during the fork

    int pipe_ends[2];
    if (pipe(pipe_ends) != 0)
        return;
    if (_Fork() == 0)
        show_report_window(pipe_ends[0]);
    close(pipe_ends[0]);
    write_text(pipe_ends[1], FATAL_NOTICE);
    write_text(pipe_ends[1], "Stack trace (innermost call first):\n");
    trace.write_to(pipe_ends[1]);
    write_text(pipe_ends[1], kind);
    write_text(pipe_ends[1], "\n");
}

void handle_fatal_signal(int signal) {
    static std::atomic_flag dying;
    while (dying.test_and_set())
        pause(); // another thread is already ending the process

    const StackTrace trace = StackTrace::here(2);
    if (_Fork() == 0) {
        write_report(signal == SIGABRT && uncaught_exception[0] ? uncaught_exception : sigdescr_np(signal), trace);
        _exit(0);
    }
    ::signal(signal, SIG_DFL);
    raise(signal); // delivered when this handler returns
}

void note_uncaught_exception() {
    if (std::current_exception()) {
        const Failure failure = Failure::current();
        std::snprintf(uncaught_exception, sizeof uncaught_exception, "%s", qUtf8Printable(failure.summary()));
        std::fprintf(stderr, "%s\n", uncaught_exception);
    }
    std::abort();
}

} // namespace

void report_fatal_signals(const QStringList &report_command) {
    report_words.clear();
    report_arguments.clear();
    for (const QString &word : report_command)
        report_words.push_back(QFile::encodeName(word));
    for (QByteArray &word : report_words)
        report_arguments.push_back(word.data());
    report_arguments.push_back(nullptr);

    std::set_terminate(note_uncaught_exception);
    struct sigaction action{};
    action.sa_handler = handle_fatal_signal;
    action.sa_flags = SA_ONSTACK;
    sigfillset(&action.sa_mask); // so that a fault inside the handler ends the process
    for (const int signal : FATAL_SIGNALS)
        sigaction(signal, &action, nullptr);
}
