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
    std::string uid, connected_uid; // "0" when the device is a root
    char position; // a port from 'a', a place in the stack from '0', 'i' on a HAT, 'z' behind an isolator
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

// A handle on one device of a connection: copy it into lambdas, threads and dialogs. Every function may be called from
// any thread and blocks until the device has answered, or throws Error. A newer device object with the same UID on the
// same connection replaces this one, which then refuses every call, those that still wait included.
class Device {
public:
    static constexpr int FUNCTION_GET_IDENTITY = 255;

    // When a callback with thresholds may fire. SMALLER and GREATER compare with the minimum.
    static constexpr char THRESHOLD_OPTION_OFF = 'x';
    static constexpr char THRESHOLD_OPTION_OUTSIDE = 'o';
    static constexpr char THRESHOLD_OPTION_INSIDE = 'i';
    static constexpr char THRESHOLD_OPTION_SMALLER = '<';
    static constexpr char THRESHOLD_OPTION_GREATER = '>';

    Device(const std::string &uid, IPConnection &connection, const DeviceClass &device_class);

    // Works on any kind of device; every other call first checks once that the device is of this class.
    Identity get_identity() const;

    // Handlers run on the connection's callback thread, one at a time. An empty handler removes the one there is. A
    // handler that holds a copy of its own device keeps it alive until it is removed.
    template <class... Values>
    void register_callback(Callback<Values...> callback,
                           std::type_identity_t<std::function<void(Values...)>> handler) const;

    // Removes every handler, and waits for one that is running unless called from it.
    void clear_callbacks() const;

    // Whether a function without result waits until the device confirms it, and so reports a refusal.
    bool get_response_expected(int function_id) const;
    void set_response_expected(int function_id, bool response_expected) const;
    void set_response_expected_all(bool response_expected) const;

    std::array<int, 3> get_api_version() const;
    const DeviceClass &device_class() const;
    const std::string &uid_string() const; // as given to the constructor
    uint32_t uid() const;

    // Throws if the device was replaced or is of another kind.
    void check_validity() const;

protected:
    template <class Result = void, class... Arguments>
    Result request(int function_id, const Arguments &...arguments) const;

    // Held by a transfer of several chunks, so that two never mix.
    std::unique_lock<std::mutex> lock_stream() const;

private:
    using PayloadHandler = std::function<void(std::span<const uint8_t> payload)>;

    const FunctionInfo &get_function(int function_id) const;
    // Sends the request and returns the payload of the answer, which is as long as the function's response form.
    Payload send_request(const FunctionInfo &function, std::span<const uint8_t> payload) const;
    // A handler under a negative id gets the payloads of the callback that carries its chunks.
    void set_handler(int callback_id, PayloadHandler handler) const;
    std::shared_ptr<const PayloadHandler> find_handler(int callback_id) const; // none if there is none
    std::string_view get_callback_form(int callback_id) const;

    std::shared_ptr<DeviceCore> core_;

    friend class IPConnection;
};

#include "bindings/device_impl.h"
