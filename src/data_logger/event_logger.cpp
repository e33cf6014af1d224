#include "data_logger/event_logger.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <map>
#include <system_error>
#include <vector>

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include "data_logger/time_format.h"

namespace {

struct LevelName {
    EventLogger::Level level;
    const char *key, *text;
};
constexpr std::array<LevelName, 5> LEVELS = {{
    {EventLogger::DEBUG, "debug", "DEBUG"},
    {EventLogger::INFO, "info", "INFO"},
    {EventLogger::WARNING, "warning", "WARNING"},
    {EventLogger::ERROR, "error", "ERROR"},
    {EventLogger::CRITICAL, "critical", "CRITICAL"},
}};

struct Registry {
    std::mutex mutex;
    std::map<std::string, std::shared_ptr<OutputLogger>> loggers;
};

Registry &registry() {
    static Registry registry;
    return registry;
}

// "2014-09-10 14:12:05,563 -  WARNING - message"
std::string format_line(EventLogger::Level level, const std::string &message) {
    using namespace std::chrono;
    auto now = floor<milliseconds>(system_clock::now());
    std::string fraction = std::to_string(1000 + (now - floor<seconds>(now)).count()).substr(1);
    std::string name = EventLogger::level_name(level);
    return format_time(now, "strftime", "%Y-%m-%d %H:%M:%S") + "," + fraction + " - " +
           std::string(8 - name.size(), ' ') + name + " - " + message + "\n";
}

} // namespace

void EventLogger::add_logger(std::shared_ptr<OutputLogger> logger) {
    if (logger->name.empty())
        throw std::invalid_argument("Logger has no Attribute called 'name'!");
    std::lock_guard lock(registry().mutex);
    registry().loggers[logger->name].swap(logger);
}

bool EventLogger::remove_logger(const std::string &name) {
    std::lock_guard lock(registry().mutex);
    return registry().loggers.erase(name) > 0;
}

void EventLogger::log(Level level, const std::string &message, const std::string &logger_name) {
    std::vector<std::shared_ptr<OutputLogger>> loggers; // called after unlocking, since they may log, too
    {
        std::lock_guard lock(registry().mutex);
        for (const auto &[name, logger] : registry().loggers) {
            if ((logger_name.empty() || name == logger_name) && level >= logger->level)
                loggers.push_back(logger);
        }
    }
    for (const auto &logger : loggers)
        logger->write(level, message);
}

void EventLogger::debug(const std::string &message, const std::string &logger_name) {
    log(DEBUG, message, logger_name);
}

void EventLogger::info(const std::string &message, const std::string &logger_name) {
    log(INFO, message, logger_name);
}

void EventLogger::warning(const std::string &message, const std::string &logger_name) {
    log(WARNING, message, logger_name);
}

void EventLogger::error(const std::string &message, const std::string &logger_name) {
    log(ERROR, message, logger_name);
}

void EventLogger::critical(const std::string &message, const std::string &logger_name) {
    log(CRITICAL, message, logger_name);
}

EventLogger::Level EventLogger::find_level(const std::string &name) {
    auto found = std::ranges::find(LEVELS, name, &LevelName::key);
    if (found == LEVELS.end())
        throw std::out_of_range("Unknown log level: " + name);
    return found->level;
}

std::string EventLogger::level_name(Level level) {
    return std::ranges::find(LEVELS, level, &LevelName::level)->text;
}

// A terminal that isn't read may have room for a part of a line, and block in the middle of it. It is opened again,
// since O_NONBLOCK on standard error would also apply to other programs, such as the shell.
static int open_console() {
    int terminal = -1;
    if (isatty(STDERR_FILENO))
        terminal = open("/proc/self/fd/2", O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
    return terminal >= 0 ? terminal : dup(STDERR_FILENO); // after su, the terminal belongs to another user
}

ConsoleLogger::ConsoleLogger(EventLogger::Level level)
    : OutputLogger("ConsoleLogger", level), descriptor_(open_console()) {}

ConsoleLogger::~ConsoleLogger() {
    close(descriptor_);
}

void ConsoleLogger::write(EventLogger::Level level, const std::string &message) {
    if (descriptor_ < 0) // standard error is closed
        return;
    using namespace std::chrono;
    const std::string line = format_line(level, message);
    std::string_view rest = line;
    std::lock_guard lock(mutex_);
    const milliseconds patience(is_paused_ ? 0 : 1000);
    const auto end = steady_clock::now() + patience;
    do {
        pollfd console{descriptor_, POLLOUT, 0};
        if (poll(&console, 1, int(patience.count())) != 1)
            break;
        const ssize_t count = ::write(descriptor_, rest.data(), rest.size());
        if (count > 0)
            rest.remove_prefix(size_t(count));
        else if (errno != EAGAIN) // EAGAIN: another process is writing to the terminal
            return;
    } while (!rest.empty() && steady_clock::now() < end);
    is_paused_ = !rest.empty();
}

FileLogger::FileLogger(EventLogger::Level level, const std::string &file_name)
    : OutputLogger("FileLogger", level), file_(file_name) {
    file_.open();
    if (level <= EventLogger::INFO)
        write(EventLogger::INFO, "###### NEW LOGGING SESSION STARTED ######");
}

void FileLogger::write(EventLogger::Level level, const std::string &message) {
    std::string line = format_line(level, message);
    std::lock_guard lock(mutex_);
    try {
        file_.open();
    } catch (const std::system_error &) { // its folder was moved or deleted, but may come back
    }
    if (!file_.is_open())
        return;
    const ssize_t written = file_.write(line); // ignores errors: a full disk may have room later
    if (written > 0 && size_t(written) < line.size())
        file_.cut(size_t(written));
}
