#pragma once

#include <algorithm>
#include <condition_variable>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <mutex>
#include <stdlib.h>

#include "data_logger/config.h"
#include "data_logger/event_logger.h"
#include "data_logger/sample.h"

// Items that other threads have reported so far.
template <class T> class Recording {
public:
    void put(const T &item) {
        std::lock_guard lock(mutex_);
        items_.push_back(item);
        changed_.notify_all();
    }

    std::vector<T> items() {
        std::lock_guard lock(mutex_);
        return items_;
    }

    template <class Test> bool wait_for(Test test, std::chrono::seconds timeout = std::chrono::seconds(60)) {
        std::unique_lock lock(mutex_);
        return changed_.wait_for(lock, timeout, [&] { return std::ranges::any_of(items_, test); });
    }

    void clear() {
        std::lock_guard lock(mutex_);
        items_.clear();
    }

private:
    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<T> items_;
};

struct RecordingSink : SampleSink {
    explicit RecordingSink(Recording<CSVData> &samples) : samples(samples) {}
    void write(const CSVData &sample) override { samples.put(sample); }
    Recording<CSVData> &samples;
};

// Records the data logger's messages during its lifetime, as "WARNING text".
class EventRecorder {
public:
    explicit EventRecorder(EventLogger::Level level = EventLogger::WARNING) {
        EventLogger::add_logger(std::make_shared<Logger>(level, messages_));
    }
    ~EventRecorder() { EventLogger::remove_logger("recorder"); }

    std::vector<std::string> messages() { return messages_->items(); }
    size_t count(const std::string &message) { return size_t(std::ranges::count(messages(), message)); }
    bool wait_for(const std::string &part) {
        return messages_->wait_for([&](const std::string &message) { return message.find(part) != message.npos; });
    }
    void clear() { messages_->clear(); }

private:
    struct Logger : OutputLogger {
        Logger(EventLogger::Level level, std::shared_ptr<Recording<std::string>> messages)
            : OutputLogger("recorder", level), messages(std::move(messages)) {}
        void write(EventLogger::Level level, const std::string &message) override {
            messages->put(EventLogger::level_name(level) + " " + message);
        }
        std::shared_ptr<Recording<std::string>> messages;
    };
    std::shared_ptr<Recording<std::string>> messages_ = std::make_shared<Recording<std::string>>();
};

class TemporaryDirectory {
public:
    TemporaryDirectory() { path_ = mkdtemp(path_.data()); }
    ~TemporaryDirectory() { std::filesystem::remove_all(path_); }

    std::string operator/(const std::string &name) const { return path_ + "/" + name; }

private:
    std::string path_ = std::filesystem::temp_directory_path() / "data_logger_XXXXXX";
};

inline std::string read_text(const std::string &path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator(file), {}};
}

inline void write_text(const std::string &path, const std::string &text) {
    std::ofstream(path, std::ios::binary) << text;
}

// A valid configuration without devices that writes no files.
inline nlohmann::json make_config(int port = 4223) {
    return {
        {"hosts", {{"default", {{"name", "127.0.0.1"}, {"port", port}, {"secret", nullptr}}}}},
        {"data",
         {{"time_format", "unix"},
          {"time_format_strftime", "%Y%m%d_%H%M%S"},
          {"csv", {{"enabled", false}, {"file_name", "unused.csv"}}}}},
        {"debug",
         {{"time_format", "de"}, {"log", {{"enabled", false}, {"file_name", "unused.log"}, {"level", "debug"}}}}},
        {"devices", nlohmann::json::array()},
    };
}

// Returns a device entry that samples these values.
template <class Kind>
nlohmann::json make_entry(const std::string &uid, const std::vector<std::string> &values, double interval = 0.05) {
    nlohmann::json entry = create_device_entry(device_specs().at(Kind::DEVICE_DISPLAY_NAME), uid);
    for (const std::string &value : values)
        entry["values"].at(value)["interval"] = interval;
    return entry;
}
