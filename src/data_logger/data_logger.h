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

// A logging run: samples the devices of a configuration over its own connection, and writes the samples to the outputs.
class DataLogger {
public:
    // Connects, or throws DataLoggerException. The configuration must be valid.
    explicit DataLogger(const nlohmann::json &config, std::unique_ptr<SampleSink> gui_sink = nullptr);
    ~DataLogger(); // stops

    void run();

    // Stops sampling, and blocks until the outputs have written all samples.
    void stop();
    bool stopped() const { return stopped_; }

    // For DeviceImpl
    void add_to_queue(const CSVData &sample);
    std::string format_current_time() const;

private:
    void handle_connected();
    void handle_disconnected(int reason);
    bool authenticate();
    void handle_failed_authentication(bool is_refusal);
    bool wait_for_retry() const;
    void set_ready();
    void check_device(const Device &device);
    void handle_announcement(uint32_t uid);
    void create_devices();
    void create_device(const nlohmann::json &entry, const std::string &name, const std::string &uid);
    void disconnect();

    const nlohmann::json config_;
    const std::string time_format_, strftime_pattern_;
    std::string address_; // "host:port"
    std::optional<std::string> secret_;
    std::unique_ptr<SampleSink> gui_sink_;

    enum ConnectionState { NEW, READY, LOST }; // READY when requests can be answered
    std::atomic<ConnectionState> connection_state_ = NEW;

    std::mutex keepers_mutex_;
    std::vector<std::unique_ptr<OptionKeeper>> keepers_; // one for each device
    std::vector<std::unique_ptr<DeviceImpl>> devices_;   // one for each entry
    std::vector<std::unique_ptr<WriterJob>> jobs_;
    std::vector<std::unique_ptr<LoggerTimer>> timers_;

    std::promise<void> first_connect_handled_;
    // Used only by the connection's handlers
    bool is_first_connect_ = true;
    bool authentication_failed_ = false;
    int refusals_ = 0; // consecutive
    std::atomic<bool> stopping_ = false, stopped_ = false;
    IPConnection connection_; // destroyed first, so that its handlers don't outlive the other members
};

// Starts a run. If there is a gui_sink, it gets all samples, too. Blocks while connecting. Returns null if the run
// could not start; the event log has the reasons.
std::unique_ptr<DataLogger> start_logger(const nlohmann::json &config, std::unique_ptr<SampleSink> gui_sink = nullptr);
