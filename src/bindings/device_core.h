#pragma once

#include "bindings/connection_core.h"
#include "bindings/fair_mutex.h"

#include <climits>
#include <map>

// State shared by all copies of a Device.
class DeviceCore : public std::enable_shared_from_this<DeviceCore> {
public:
    DeviceCore(const std::string &uid_string, std::shared_ptr<ConnectionCore> connection,
               const DeviceClass &device_class);
    ~DeviceCore() { connection->remove_device(*this); }

    Payload request(const FunctionInfo &function, std::span<const uint8_t> payload);
    Identity get_identity();

    void check_validity();

    const std::shared_ptr<ConnectionCore> connection;
    const DeviceClass &device_class;
    const std::string uid_string;
    const uint32_t uid;

    std::atomic<bool> replaced = false;
    std::atomic<int> start_count = 0;
    std::array<std::atomic<ResponseExpected>, 256> response_expected{};
    std::mutex stream_mutex;

private:
    void check_not_replaced() const;

    static constexpr int UNKNOWN_IDENTIFIER = INT_MIN;

    bool is_identified() const { return identifier_ != UNKNOWN_IDENTIFIER; }
    bool is_valid() const { return identifier_ == device_class.identifier; }

    std::mutex identification_mutex_;
    std::atomic<int> identifier_; // reported by the device, unless its class is generic

    friend class ConnectionCore;

    struct Handler {
        ConnectionCore::PayloadHandler call;
        size_t payload_size;
    };
    struct PendingRequest {
        int function_id, sequence_number;
        std::condition_variable answered;
        bool has_answer = false, is_lost = false;
        int error_code = 0;
        Payload answer;
    };
    // Sent by the callback thread, without blocking, if callbacks arrive before the device is identified.
    struct IdentityQuestion {
        int sequence_number = 0; // 0 if no request is pending
        std::chrono::steady_clock::time_point deadline;
        std::vector<ConnectionCore::Packet> callbacks; // held back until the answer arrives
    };

    FairMutex request_mutex_; // only one request at a time waits for its answer

    // The functions and members below require the connection's mutex.
    void replace();
    void take_answer(std::span<const uint8_t> packet);
    void lose_answer();
    bool handles(int callback_id) const { return handlers_.contains(callback_id) || handlers_.contains(-callback_id); }

    bool answers_identity_question(std::span<const uint8_t> packet) const;
    void take_identity(std::span<const uint8_t> packet);

    PendingRequest *pending_request_ = nullptr;
    std::map<int, std::shared_ptr<const Handler>> handlers_;
    IdentityQuestion identity_question_;
};
