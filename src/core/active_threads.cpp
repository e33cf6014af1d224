#include "core/active_threads.h"

#include <atomic>
#include <cerrno>
#include <ctime>

#include <semaphore.h>
#include <signal.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <QDir>

namespace {

// Receives the stack trace of an interrupted thread. The thread has to claim the slot first, because one that blocks
// signals may answer after the time-out.
struct Slot {
    std::atomic<int> expected_thread = 0;
    StackTrace trace;
    sem_t filled;
} slot;

void leave_stack(int) {
    const int saved_errno = errno;
    int self = current_thread_id();
    if (slot.expected_thread.compare_exchange_strong(self, 0)) {
        slot.trace = StackTrace::here(2);
        sem_post(&slot.filled);
    }
    errno = saved_errno;
}

bool wait_for_stack(int thread) {
    constexpr long TIMEOUT = 200'000'000; // ns; only threads that block signals take this long
    timespec deadline;
    clock_gettime(CLOCK_REALTIME, &deadline);
    deadline.tv_sec += (deadline.tv_nsec + TIMEOUT) / 1'000'000'000;
    deadline.tv_nsec = (deadline.tv_nsec + TIMEOUT) % 1'000'000'000;
    while (sem_timedwait(&slot.filled, &deadline) != 0) {
        if (errno == EINTR)
            continue;
        if (slot.expected_thread.compare_exchange_strong(thread, 0))
            return false;
        deadline.tv_sec++; // the thread has claimed the slot and is answering
    }
    return true;
}

QString command_name(int thread) {
    QFile file(QString("/proc/self/task/%1/comm").arg(thread));
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()).trimmed() : QString();
}

} // namespace

int current_thread_id() {
    return static_cast<int>(syscall(SYS_gettid));
}

QString thread_name(int id) {
    if (id == getpid())
        return "main";
    const QString name = command_name(id);
    return name == command_name(getpid()) ? QString() : name; // unnamed threads inherit the name of the process
}

std::vector<ThreadStack> active_threads() {
    const int signal = SIGRTMIN + 5;
    struct sigaction action{};
    action.sa_handler = leave_stack;
    action.sa_flags = SA_RESTART | SA_ONSTACK;
    sigaction(signal, &action, nullptr);
    sem_init(&slot.filled, 0, 0);

    std::vector<ThreadStack> stacks;
    for (const QString &entry : QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const int thread = entry.toInt();
        slot.expected_thread = thread;
        if (syscall(SYS_tgkill, getpid(), thread, signal) != 0)
            continue; // the thread has ended
        const bool answered = wait_for_stack(thread);
        stacks.push_back({thread, thread_name(thread), answered ? slot.trace : StackTrace()});
    }
    return stacks;
}
