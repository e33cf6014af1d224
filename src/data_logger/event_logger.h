#pragma once

#include <atomic>
#include <chrono>
#include <memory>
#include <mutex>
#include <string>

#include "data_logger/appended_file.h"

class OutputLogger;

// Passes the data logger's messages to all registered loggers. Thread-safe.
class EventLogger {
public:
    enum Level { DEBUG = 10, INFO = 20, WARNING = 30, ERROR = 40, CRITICAL = 50 };

    // Replaces a logger of the same name.
    static void add_logger(std::shared_ptr<OutputLogger> logger);
    static bool remove_logger(const std::string &name);

    // With a logger_name, only that logger gets the message.
    static void log(Level level, const std::string &message, const std::string &logger_name = "");
    static void debug(const std::string &message, const std::string &logger_name = "");
    static void info(const std::string &message, const std::string &logger_name = "");
    static void warning(const std::string &message, const std::string &logger_name = "");
    static void error(const std::string &message, const std::string &logger_name = "");
    static void critical(const std::string &message, const std::string &logger_name = "");

    // Takes a name from a configuration or the command line, such as "debug". Throws std::out_of_range for others.
    static Level find_level(const std::string &name);
    static std::string level_name(Level level); // in capitals
};

class OutputLogger {
public:
    OutputLogger(std::string name, EventLogger::Level level) : name(std::move(name)), level(level) {}
    virtual ~OutputLogger() = default;

    // Called for messages of this logger's level or higher, from any thread, possibly concurrently.
    virtual void write(EventLogger::Level level, const std::string &message) = 0;

    const std::string name;
    std::atomic<EventLogger::Level> level;
};

// Writes to standard error. Drops messages while the terminal is paused (Ctrl+S) or hangs, or while a pipe stays full,
// instead of blocking the threads that log.
class ConsoleLogger : public OutputLogger {
public:
    explicit ConsoleLogger(EventLogger::Level level);
    ~ConsoleLogger() override;

    void write(EventLogger::Level level, const std::string &message) override;

private:
    std::mutex mutex_;
    const int descriptor_;
    bool is_paused_ = false;
};

class FileLogger : public OutputLogger {
public:
    // Throws std::system_error if the file can't be opened. Messages for a pipe are dropped while it has no reader.
    FileLogger(EventLogger::Level level, const std::string &file_name);

    void write(EventLogger::Level level, const std::string &message) override;

private:
    std::mutex mutex_;
    AppendedFile file_;
};
