#pragma once

#include "bindings/connection_core.h"
#include "bindings/fair_mutex.h"

#include <climits>
#include <map>

// What all handles of one device share.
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
    std::array<std::atomic<ResponseExpected>, 256> response_expected{};
    std::mutex stream_mutex;

private:
    void check_not_replaced() const;

    static constexpr int UNKNOWN_IDENTIFIER = INT_MIN;

    bool is_identified() const { return identifier_ != UNKNOWN_IDENTIFIER; }
    bool is_valid() const { return identifier_ == device_class.identifier; }

    std::mutex identification_mutex_;
    std::atomic<int> identifier_; // what the device says it is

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
    // Asked by the callback thread when callbacks come before the device is identified. It goes on meanwhile.
    struct IdentityQuestion {
        int sequence_number = 0; // 0 if nothing was asked
        std::chrono::steady_clock::time_point deadline;
        std::vector<ConnectionCore::Packet> callbacks; // which wait for the answer
    };

    FairMutex request_mutex_; // one request at a time waits for its answer

    // From here on the connection's mutex is the guard.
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
