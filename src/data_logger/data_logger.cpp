#include "data_logger/data_logger.h"

#include <algorithm>
#include <thread>

#include "bindings/authentication_refused.h"
#include "bindings/uid.h"
#include "data_logger/config.h"
#include "data_logger/csv_writer.h"
#include "data_logger/device_impl.h"
#include "data_logger/event_logger.h"
#include "data_logger/logger_timer.h"
#include "data_logger/option_keeper.h"
#include "data_logger/text.h"
#include "data_logger/time_format.h"
#include "data_logger/writer_job.h"

using namespace std::chrono_literals;
using nlohmann::json;

// Consecutive refused authentication attempts before the logger gives up.
static constexpr int REFUSAL_LIMIT = 3;

static DataLoggerException critical_error(const std::exception &cause) {
    return DataLoggerException(std::string("A critical error occur: ") + cause.what());
}

DataLogger::DataLogger(const json &config, std::unique_ptr<SampleSink> gui_sink)
    : config_(config),
      time_format_(config.at("data").at("time_format").get<std::string>()),
      strftime_pattern_(config.at("data").at("time_format_strftime").get<std::string>()),
      gui_sink_(std::move(gui_sink)) {
    const json &host = config_.at("hosts").at("default");
    auto name = host.at("name").get<std::string>();
    int port = host.at("port").get<int>();
    address_ = name + ":" + std::to_string(port);
    if (host.at("secret").is_string())
        secret_ = host["secret"].get<std::string>();
    if (secret_ && std::ranges::any_of(*secret_, [](char character) { return uint8_t(character) > 127; })) {
        EventLogger::critical("Authentication secret cannot contain non-ASCII characters");
        secret_.reset();
    }

    connection_.register_callback(IPConnection::CALLBACK_CONNECTED, [this](int) { handle_connected(); });
    connection_.register_callback(IPConnection::CALLBACK_DISCONNECTED,
                                  [this](int reason) { handle_disconnected(reason); });
    connection_.register_callback(IPConnection::CALLBACK_ENUMERATE, [this](const Identity &identity, int type) {
        if (type != IPConnection::ENUMERATION_TYPE_DISCONNECTED && check_uid(identity.uid) == UidState::GOOD)
            handle_announcement(uint32_t(base58decode(identity.uid)));
    });
    try {
        connection_.connect(name, port);
    } catch (const std::exception &exception) {
        EventLogger::critical(std::string("A critical error occur: ") + exception.what());
        throw critical_error(exception);
    }
    EventLogger::info("Connection to " + address_ + " established.");
    connection_.set_timeout(1);
    EventLogger::debug("Set ipcon.time_out to 1.");
}

DataLogger::~DataLogger() {
    stop();
}

// Called for each new connection. With a secret, blocks until the connection is authenticated or lost. Without one, the
// first connection is ready at once, and later ones as soon as a device has answered.
void DataLogger::handle_connected() {
    bool is_authenticated;
    do {
        is_authenticated = !secret_ || authenticate();
        if (secret_ ? is_authenticated : connection_state_ == NEW)
            set_ready();
        if (std::exchange(is_first_connect_, false))
            first_connect_handled_.set_value(); // even if authentication failed: run() is waiting
    } while (!is_authenticated && wait_for_retry());

    std::lock_guard lock(keepers_mutex_);
    for (const auto &keeper : keepers_)
        keeper->ensure_soon();
}

// Waits a second, then returns whether the connection still exists. The next connection has to wait for this thread, so
// a peer that refuses or closes each connection at once isn't flooded.
bool DataLogger::wait_for_retry() const {
    for (int i = 0; i < 10 && !stopping_; ++i)
        std::this_thread::sleep_for(100ms);
    return !stopping_ && connection_.get_connection_state() == IPConnection::CONNECTION_STATE_CONNECTED;
}

void DataLogger::handle_disconnected(int reason) {
    if (reason == IPConnection::DISCONNECT_REASON_REQUEST || connection_state_ != READY)
        return;
    connection_state_ = LOST;
    std::lock_guard lock(keepers_mutex_);
    for (const auto &keeper : keepers_)
        keeper->suspect_restart();
    EventLogger::warning("Connection to " + address_ + " is lost, trying to reconnect");
}

bool DataLogger::authenticate() {
    bool is_refusal = false;
    try {
        connection_.authenticate(*secret_);
        authentication_failed_ = false;
        refusals_ = 0;
        EventLogger::info("Successfully authenticated");
        return true;
    } catch (const AuthenticationRefused &) {
        is_refusal = true;
    } catch (const Error &) {
    }
    if (!stopping_)
        handle_failed_authentication(is_refusal);
    return false;
}

// The daemon closes the connection if the secret is wrong. It also does so when it stops or restarts, but only once.
void DataLogger::handle_failed_authentication(bool is_refusal) {
    if (is_refusal && ++refusals_ == REFUSAL_LIMIT) {
        disconnect();
        EventLogger::critical(std::string("Could not authenticate") +
                              (connection_state_ == LOST ? " after auto-reconnect" : ""));
    } else if (!std::exchange(authentication_failed_, true)) {
        EventLogger::warning("Could not authenticate yet, trying again");
    }
}

void DataLogger::set_ready() {
    if (connection_state_.exchange(READY) == LOST)
        EventLogger::info("Connection to " + address_ + " is back");
}

// Throws Error unless the device answers and is of the expected kind. After a reconnect, only an answer proves that the
// daemon is back: tunnels and containers accept connections even while it isn't running.
void DataLogger::check_device(const Device &device) {
    if (secret_ && connection_state_ != READY) // the daemon wouldn't answer
        throw Error(Error::NOT_CONNECTED, "Not connected");
    const int identifier = device.get_identity().device_identifier;
    if (connection_state_ == LOST && connection_.get_connection_state() == IPConnection::CONNECTION_STATE_CONNECTED)
        set_ready();
    if (identifier != device.device_class().identifier)
        throw Error(Error::WRONG_DEVICE_TYPE,
                    "This UID belongs to another device: " + get_device_display_name(identifier));
}

void DataLogger::handle_announcement(uint32_t uid) {
    std::lock_guard lock(keepers_mutex_);
    auto keeper = std::ranges::find(keepers_, uid, [](const auto &keeper) { return keeper->device()->uid(); });
    if (keeper != keepers_.end())
        (*keeper)->ensure_soon();
}

void DataLogger::run() {
    try {
        // Requests fail before the connection is authenticated.
        first_connect_handled_.get_future().wait();

        const json &csv = config_.at("data").at("csv");
        auto csv_file = csv.at("file_name").get<std::string>();
        bool csv_enabled = csv.at("enabled").get<bool>();
        if (csv_enabled)
            EventLogger::info("Logging data to CSV file: " + csv_file);
        create_devices();

        if (csv_enabled)
            jobs_.push_back(std::make_unique<WriterJob>(CSVWriter::JOB_NAME, std::make_unique<CSVWriter>(csv_file)));
        if (gui_sink_)
            jobs_.push_back(std::make_unique<WriterJob>("GuiData-Writer", std::move(gui_sink_), " -.- "));
        for (const auto &job : jobs_)
            job->start();
        EventLogger::debug("Jobs started.");
        for (const auto &timer : timers_)
            timer->start();
        EventLogger::debug("Get-Timers started.");
        EventLogger::info("DataLogger is running...");
        if (jobs_.empty())
            EventLogger::warning("Nothing will be logged, since writing to a CSV file is switched off");
        else if (devices_.empty())
            EventLogger::warning("Nothing will be logged, since there is no device to log");
        else if (std::ranges::none_of(timers_, &LoggerTimer::is_running))
            EventLogger::warning("Nothing will be logged, since the interval of every value is 0 (off)");
    } catch (const std::exception &exception) {
        stop();
        throw critical_error(exception);
    }
}

void DataLogger::create_devices() {
    std::lock_guard lock(keepers_mutex_);
    for (const json &entry : config_.at("devices")) {
        auto name = entry.at("name").get<std::string>(), uid = entry.at("uid").get<std::string>();
        switch (check_uid(uid)) {
        case UidState::EMPTY:
            EventLogger::warning(fill_in(R"(Ignoring "{0}" with empty UID)", {name}));
            break;
        case UidState::INVALID:
            EventLogger::warning(fill_in(R"(Ignoring "{0}" with invalid UID: {1})", {name, uid}));
            break;
        case UidState::OUT_OF_RANGE:
            EventLogger::warning(fill_in(R"(Ignoring "{0}" with out-of-range UID: {1})", {name, uid}));
            break;
        case UidState::GOOD:
            create_device(entry, name, uid);
        }
    }
    for (const auto &keeper : keepers_)
        keeper->start();
}

void DataLogger::create_device(const json &entry, const std::string &name, const std::string &uid) {
    if (auto host = entry.value("host", "default"); host != "default")
        EventLogger::warning(
            fill_in(R"("{0}" with UID "{1}" is read from host "default", not from "{2}")", {name, uid, host}));

    const KindSpec &kind = device_specs().at(name);
    auto keeper =
        std::ranges::find(keepers_, base58decode(uid), [](const auto &other) { return other->device()->uid(); });
    if (keeper == keepers_.end()) {
        // Entries with the same UID share a device object: a second one would make the first one unusable.
        keepers_.push_back(std::make_unique<OptionKeeper>(kind, kind.create(uid, connection_),
                                                          [this](const Device &device) { check_device(device); }));
        keeper = std::prev(keepers_.end());
    } else if (&(*keeper)->kind() != &kind) {
        EventLogger::warning(fill_in(R"(Ignoring "{0}" with UID "{1}", which is already used for "{2}")",
                                     {name, uid, (*keeper)->kind().name}));
        return;
    }
    (*keeper)->set_entry(entry);
    devices_.push_back(std::make_unique<DeviceImpl>(entry, **keeper, *this));
    std::ranges::move(devices_.back()->create_timers(), std::back_inserter(timers_));
}

void DataLogger::stop() {
    if (stopped_)
        return;
    EventLogger::info("Closing Timers and Threads...");
    stopping_ = true;
    for (const auto &keeper : keepers_)
        keeper->stop();
    for (const auto &timer : timers_)
        timer->stop();
    // Calls to a device run one at a time, so if it doesn't answer, the last of many timers could take very long.
    auto deadline = LoggerTimer::Clock::now() + 5s;
    for (const auto &timer : timers_)
        timer->join_until(deadline);
    EventLogger::debug("Get-Timers[" + std::to_string(timers_.size()) + "] stopped.");

    for (const auto &job : jobs_)
        job->stop();
    for (const auto &job : jobs_)
        job->join();
    EventLogger::debug("Jobs[" + std::to_string(jobs_.size()) + "] stopped.");

    disconnect(); // makes the remaining calls fail at once
    timers_.clear();
    {
        std::lock_guard lock(keepers_mutex_);
        keepers_.clear();
    }
    EventLogger::info("Connection closed successfully.");
    stopped_ = true;
}

void DataLogger::disconnect() {
    try {
        connection_.disconnect();
    } catch (const Error &) { // not connected
    }
}

void DataLogger::add_to_queue(const CSVData &sample) {
    for (const auto &job : jobs_)
        job->add(sample);
}

std::string DataLogger::format_current_time() const {
    return format_time(std::chrono::system_clock::now(), time_format_, strftime_pattern_);
}

std::unique_ptr<DataLogger> start_logger(const json &config, std::unique_ptr<SampleSink> gui_sink) {
    try {
        const json &log = config.at("debug").at("log");
        if (log.at("enabled").get<bool>())
            EventLogger::add_logger(std::make_shared<FileLogger>(
                EventLogger::find_level(log.at("level").get<std::string>()), log.at("file_name").get<std::string>()));
        else
            EventLogger::remove_logger("FileLogger");
        auto logger = std::make_unique<DataLogger>(config, std::move(gui_sink));
        logger->run();
        return logger;
    } catch (const std::exception &exception) {
        EventLogger::critical(exception.what());
        return nullptr;
    }
}
