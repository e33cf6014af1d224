#include "core/exception_reporter.h"

#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <deque>
#include <memory>
#include <mutex>

#include <gnu/libc-version.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QDateTime>
#include <QLocale>
#include <QOperatingSystemVersion>
#include <QProcess>
#include <QSet>
#include <QVersionNumber>

#include "core/active_threads.h"
#include "core/deliver.h"
#include "core/fatal_signals.h"
#include "core/resources.h"
#include "core/version.h"

using std::chrono::microseconds;
using std::chrono::steady_clock;

namespace {

constexpr int SHOW_AGAIN = 1; // bits of the window's exit code
constexpr int QUIT = 2;

struct Entry {
    QString time;
    Failure failure;
    int thread; // 0 for the GUI thread
    QString thread_name;
};

// "2026-01-31T14:05:09.123456+01:00"
QString current_time() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    const auto micros = std::chrono::duration_cast<microseconds>(now).count();
    const auto time = QDateTime::fromMSecsSinceEpoch(micros / 1000);
    const int offset = time.offsetFromUtc() / 60;
    return QLocale::c().toString(time, "yyyy-MM-ddTHH:mm:ss") +
           QString::asprintf(".%06d%c%02d:%02d", static_cast<int>(micros % 1'000'000), offset < 0 ? '-' : '+',
                             std::abs(offset) / 60, std::abs(offset) % 60);
}

// "1 day, 2:03:04.000005"
QString duration_text(steady_clock::duration duration) {
    const auto micros = std::chrono::duration_cast<microseconds>(duration).count();
    const auto seconds = micros / 1'000'000;
    const auto days = seconds / 86400;
    const QString time = QString::asprintf("%d:%02d:%02d.%06d", static_cast<int>(seconds / 3600 % 24),
                                           static_cast<int>(seconds / 60 % 60), static_cast<int>(seconds % 60),
                                           static_cast<int>(micros % 1'000'000));
    return days == 0 ? time : QString("%1 day%2, %3").arg(days).arg(days == 1 ? "" : "s", time);
}

QString operating_system() {
    QString name = QSysInfo::prettyProductName();
    const auto version = QOperatingSystemVersion::current();
    if (version.majorVersion() >= 0) {
        name += ' ';
        if (!version.name().isEmpty())
            name += version.name() + ' ';
        name += QString::number(version.majorVersion());
        if (version.minorVersion() >= 0)
            name += '.' + QString::number(version.minorVersion());
        if (version.microVersion() >= 0)
            name += '.' + QString::number(version.microVersion());
    }
    const QString kernel = QSysInfo::kernelType();
    const QString kernel_version = QSysInfo::kernelVersion();
    return name == kernel ? name : QString("%1 %2 (%3 %2)").arg(name, kernel_version, kernel);
}

QString update_hint() {
    const Version latest = latest_quorbv_version();
    const QString begin = "<br/><br/><b>Your Quorb Viewer version is " + get_quorbv_full_version() + ", however ";
    if (!latest.is_known())
        return begin + "it is unknown if a newer version is available.</b> Please <a href=\"" +
               get_address("Downloads") + "\">check for updates</a> before reporting this error.";
    if (QVersionNumber::fromString(QUORBV_VERSION) < QVersionNumber(latest.major, latest.minor, latest.patch))
        return begin + get_version_string(latest) +
               " is available.</b> Please update and try again before reporting this error.";
    return {};
}

QString header(const Entry &entry, steady_clock::duration running_time) {
    QString thread;
    if (entry.thread != 0)
        thread = " by Thread " + QString::number(entry.thread);
    if (!entry.thread_name.isEmpty())
        thread += " (Name: " + entry.thread_name + ")";
    return QStringList{"Quorb Viewer " + get_quorbv_full_version() + " on",
                       operating_system(),
                       QString("GNU C library ") + gnu_get_libc_version(),
                       QString("Qt ") + qVersion(),
                       "System language: " + QLocale::system().name(),
                       "",
                       "Exception raised at " + entry.time,
                       "Quorb Viewer ran for " + duration_text(running_time),
                       thread}
        .join('\n');
}

QString active_threads_text() {
    QStringList blocks;
    for (const ThreadStack &thread : active_threads())
        blocks += QString("Thread %1 (Name: %2):\n%3")
                      .arg(thread.id)
                      .arg(thread.name.isEmpty() ? "unknown" : thread.name, thread.trace.text());
    return "\nActive Threads:\n\n" + blocks.join('\n');
}

// Blocks until the window is closed or the program ends. In the latter case, the window stays open.
int run_window_process(const QStringList &arguments, const QByteArray &report, const std::stop_token &end) {
    auto process = std::make_unique<QProcess>();
    process->setProcessChannelMode(QProcess::ForwardedChannels);
    process->start(get_program_path(), QStringList("--error-report") + arguments);
    process->write(report);
    process->closeWriteChannel();
    const bool started = process->waitForStarted(-1);
    while (!process->waitForFinished(100) && process->state() != QProcess::NotRunning) {
        if (!end.stop_requested() || process->bytesToWrite() > 0)
            continue;
        process.release(); // the destructor would kill the window's process
        return SHOW_AGAIN;
    }
    const int code = process->exitCode();
    // If the window can't be shown, its exit code must neither suppress the error for good nor end the program.
    return started && process->exitStatus() == QProcess::NormalExit && (code & ~(SHOW_AGAIN | QUIT)) == 0 ? code
                                                                                                          : SHOW_AGAIN;
}

} // namespace

// Failures that wait for their report window. Those added after end() are dropped.
class ReportQueue {
public:
    void add(Entry entry) {
        {
            const std::lock_guard lock(mutex_);
            if (!end_.stop_requested())
                entries_.push_back(std::move(entry));
        }
        changed_.notify_one();
    }

    void end() { end_.request_stop(); }

    // Shows the reports one at a time, until end() is called.
    void show_all(const ExceptionReporter::Window &window) {
        QSet<QString> ignored;
        while (const auto entry = next()) {
            const QString error = entry->failure.report() + '\n';
            if (ignored.contains(error))
                continue;
            const QString header = ::header(*entry, steady_clock::now() - start_);
            std::puts(qUtf8Printable(header));
            std::fflush(stdout);
            std::fputs(qUtf8Printable(error), stderr);
            std::puts("");
            std::fflush(stdout);

            const QString report = update_hint() + "!!!" + header + '\n' + error + active_threads_text();
            if (end_.stop_requested())
                return;
            const int choice = window(report.toUtf8(), end_.get_token());
            if (choice & QUIT) {
                end();
                if (auto *application = QCoreApplication::instance())
                    deliver(application, [] { QCoreApplication::exit(1); });
            } else if (!(choice & SHOW_AGAIN)) {
                ignored.insert(error);
            }
        }
    }

private:
    std::optional<Entry> next() {
        std::unique_lock lock(mutex_);
        changed_.wait(lock, end_.get_token(), [this] { return !entries_.empty(); });
        if (end_.stop_requested())
            return std::nullopt;
        std::optional<Entry> entry(std::move(entries_.front()));
        entries_.pop_front();
        return entry;
    }

    const steady_clock::time_point start_ = steady_clock::now();
    std::mutex mutex_;
    std::condition_variable_any changed_;
    std::deque<Entry> entries_;
    std::stop_source end_;
};

static std::mutex current_queue_mutex;
static std::shared_ptr<ReportQueue> current_queue;

static void set_current_queue(std::shared_ptr<ReportQueue> queue) {
    const std::lock_guard lock(current_queue_mutex);
    current_queue = std::move(queue);
}

static std::shared_ptr<ReportQueue> get_current_queue() {
    const std::lock_guard lock(current_queue_mutex);
    return current_queue;
}

ExceptionReporter::ExceptionReporter(const QStringList &arguments)
    : ExceptionReporter([arguments](const QByteArray &report, const std::stop_token &end) {
          return run_window_process(arguments, report, end);
      }) {
    use_signal_stack();
    report_fatal_signals(QStringList{get_program_path(), "--error-report"} + arguments);
}

ExceptionReporter::ExceptionReporter(Window window)
    : window_(std::move(window)), queue_(std::make_shared<ReportQueue>()) {
    set_current_queue(queue_);
    thread_ = start_thread("error reporter", [this] { queue_->show_all(window_); });
}

ExceptionReporter::~ExceptionReporter() {
    set_current_queue(nullptr);
    queue_->end();
    thread_.join();
}

void ExceptionReporter::report(const Failure &failure) noexcept {
    if (const auto queue = get_current_queue()) {
        const int thread = current_thread_id();
        const bool is_gui_thread = thread == getpid();
        queue->add({current_time(), failure, is_gui_thread ? 0 : thread, is_gui_thread ? "" : thread_name(thread)});
    } else {
        std::fprintf(stderr, "%s\n", qUtf8Printable(failure.report()));
    }
}

void ExceptionReporter::show_fatal(const Failure &failure) const {
    const QByteArray report = failure.report().toUtf8() + '\n';
    std::fputs(report.constData(), stderr);
    window_(FATAL_NOTICE + report, {});
}
