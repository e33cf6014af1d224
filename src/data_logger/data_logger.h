#pragma once

#include <atomic>
#include <future>
#include <memory>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include <nlohmann/json.hpp>

#include "bindings/ip_connection.h"
#include "data_logger/sample.h"

class DeviceImpl;
class LoggerTimer;
class OptionKeeper;
class WriterJob;

class DataLoggerException : public std::runtime_error {
public:
    static constexpr int DL_CRITICAL_ERROR = -42;

    explicit DataLoggerException(const std::string &description, int code = DL_CRITICAL_ERROR)
        : std::runtime_error("ERROR[DL" + std::to_string(code) + "]: " + description) {}
};

// One run: samples the devices of a configuration, over a connection of its own, into the outputs.
class DataLogger {
public:
    // Connects, or throws DataLoggerException. The configuration must be valid.
    explicit DataLogger(const nlohmann::json &config, std::unique_ptr<SampleSink> gui_sink = nullptr);
    ~DataLogger(); // stops

    void run();

    // Returns when every sample that was taken has reached its outputs.
    void stop();
    bool stopped() const { return stopped_; }

    // For the devices
    void add_to_queue(const CSVData &sample);
    std::string format_current_time() const;

private:
    void handle_connected();
    void handle_disconnected(int reason);
    bool authenticate();
    void handle_failed_authentication(bool is_refusal);
    bool is_worth_another_attempt() const;
    void set_ready();
    void ask(const Device &device);
    void handle_announcement(uint32_t uid, int enumeration_type);
    void create_devices();
    void create_device(const nlohmann::json &entry, const std::string &name, const std::string &uid);
    void disconnect();

    const nlohmann::json config_;
    const std::string time_format_, strftime_pattern_;
    std::string address_; // "host:port"
    std::optional<std::string> secret_;
    std::unique_ptr<SampleSink> gui_sink_;

    enum ConnectionState { NEW, READY, LOST }; // ready for requests
    std::atomic<ConnectionState> connection_state_ = NEW;

    std::mutex keepers_mutex_;
    std::vector<std::unique_ptr<OptionKeeper>> keepers_; // one for each device
    std::vector<std::unique_ptr<DeviceImpl>> devices_;   // one for each entry
    std::vector<std::unique_ptr<WriterJob>> jobs_;
    std::vector<std::unique_ptr<LoggerTimer>> timers_;

    std::promise<void> first_connect_handled_;
    // Only for the connection's handlers
    bool is_first_connect_ = true;
    bool authentication_failed_ = false;
    int refusals_ = 0; // in a row
    std::atomic<bool> stopping_ = false, stopped_ = false;
    IPConnection connection_; // ends first, and with it its handlers
};

// Starts a run for the window, whose samples then also go to the sink. Blocks while it connects. Nothing when the run
// could not start; the reasons are in the event log.
std::unique_ptr<DataLogger> start_logger(const nlohmann::json &config, std::unique_ptr<SampleSink> gui_sink = nullptr);
