#pragma once

#include "bindings/callback.h"
#include "bindings/device_class.h"
#include "bindings/error.h"
#include "bindings/payload.h"

#include <functional>
#include <memory>
#include <mutex>

class DeviceCore;
class IPConnection;

struct Identity {
    std::string uid, connected_uid; // connected_uid is "0" if the device is a root
    char position;                  // a port from 'a', a stack position from '0', 'i' on a HAT, 'z' behind an isolator
    std::array<uint8_t, 3> hardware_version, firmware_version;
    uint16_t device_identifier;

    bool operator==(const Identity &) const = default;
    auto as_tuple() {
        return std::tie(uid, connected_uid, position, hardware_version, firmware_version, device_identifier);
    }
    auto as_tuple() const {
        return std::tie(uid, connected_uid, position, hardware_version, firmware_version, device_identifier);
    }
};

// Handle to a device of a connection. Copy it into lambdas, threads and dialogs. All functions may be called from any
// thread. Requests block until the device answers, unless no response is expected, and throw Error on failure. If a
// newer device object with the same UID and connection replaces this one, its pending and later requests throw.
class Device {
public:
    static constexpr int FUNCTION_GET_IDENTITY = GET_IDENTITY.id;

    // Conditions for callbacks with thresholds. SMALLER and GREATER compare with the minimum.
    static constexpr char THRESHOLD_OPTION_OFF = 'x';
    static constexpr char THRESHOLD_OPTION_OUTSIDE = 'o';
    static constexpr char THRESHOLD_OPTION_INSIDE = 'i';
    static constexpr char THRESHOLD_OPTION_SMALLER = '<';
    static constexpr char THRESHOLD_OPTION_GREATER = '>';

    Device(const std::string &uid, IPConnection &connection, const DeviceClass &device_class);

    // Works with any kind of device. Other requests throw if the device isn't of this class. They read its identity
    // only once.
    Identity get_identity() const;

    // Handlers run on the connection's callback thread, one at a time. An empty handler removes the registered one. A
    // handler that captures its own device keeps it alive until the handler is removed.
    template <class... Values>
    void register_callback(Callback<Values...> callback,
                           std::type_identity_t<std::function<void(Values...)>> handler) const;

    // Removes all handlers. Waits for one that is running, unless called from a handler.
    void clear_callbacks() const;

    // If a response is expected, a function without a result waits for the acknowledgement of the device. Only then can
    // it report errors.
    bool get_response_expected(int function_id) const;
    void set_response_expected(int function_id, bool response_expected) const;
    void set_response_expected_all(bool response_expected) const;

    std::array<int, 3> get_api_version() const;
    const DeviceClass &device_class() const;
    const std::string &uid_string() const; // as given to the constructor
    uint32_t uid() const;

    // Throws if this object was replaced or the device is of another kind.
    void check_validity() const;

    // Number of times that the device was plugged in or restarted during this connection. Already includes a restart
    // when the first answer after it is returned, whereas the callback may still be waiting for its handler.
    int start_count() const;

protected:
    template <class Result = void, class... Arguments>
    Result request(int function_id, const Arguments &...arguments) const;

    // Returns a lock to hold during a transfer of several chunks, so that two transfers don't interleave.
    std::unique_lock<std::mutex> lock_stream() const;

private:
    using PayloadHandler = std::function<void(std::span<const uint8_t> payload)>;

    const FunctionInfo &get_function(int function_id) const;
    // Returns the payload of the answer, whose length matches the function's response form.
    Payload send_request(const FunctionInfo &function, std::span<const uint8_t> payload) const;
    // With a negative ID, the handler receives the chunks of the high-level callback with this ID.
    void set_handler(int callback_id, PayloadHandler handler) const;
    std::shared_ptr<const PayloadHandler> find_handler(int callback_id) const; // null if there is none
    std::string_view get_callback_form(int callback_id) const;

    std::shared_ptr<DeviceCore> core_;

    friend class IPConnection;
};

#include "bindings/device_impl.h"
