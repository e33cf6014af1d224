#pragma once

#include "bindings/callback.h"
#include "bindings/device.h"

#include <functional>
#include <memory>
#include <string>

class ConnectionCore;
struct ConnectionTiming;

// A TCP connection to the device daemon or to a main board's network extension. It matches answers to requests,
// delivers callbacks, detects a dead peer and reconnects automatically. All functions may be called from any thread.
// Handlers run on the connection's callback thread, one at a time, and may call devices and disconnect.
class IPConnection {
public:
    static constexpr int ENUMERATION_TYPE_AVAILABLE = 0;    // the device answers enumerate()
    static constexpr int ENUMERATION_TYPE_CONNECTED = 1;    // the device was just plugged in or restarted
    static constexpr int ENUMERATION_TYPE_DISCONNECTED = 2; // the device was unplugged; only its UID is valid

    static constexpr int CONNECT_REASON_REQUEST = 0;
    static constexpr int CONNECT_REASON_AUTO_RECONNECT = 1;

    static constexpr int DISCONNECT_REASON_REQUEST = 0;
    static constexpr int DISCONNECT_REASON_ERROR = 1;
    static constexpr int DISCONNECT_REASON_SHUTDOWN = 2; // the peer closed the connection

    static constexpr int CONNECTION_STATE_DISCONNECTED = 0;
    static constexpr int CONNECTION_STATE_CONNECTED = 1;
    static constexpr int CONNECTION_STATE_PENDING = 2; // lost, and trying to reconnect

    static constexpr Callback<int> CALLBACK_CONNECTED{0};                 // connect reason
    static constexpr Callback<int> CALLBACK_DISCONNECTED{1};              // disconnect reason
    static constexpr Callback<Identity, uint8_t> CALLBACK_ENUMERATE{253}; // with the enumeration type

    IPConnection();
    explicit IPConnection(const ConnectionTiming &timing); // for tests, which use shorter times
    ~IPConnection();                                       // disconnects without calling handlers
    IPConnection(const IPConnection &) = delete;
    IPConnection &operator=(const IPConnection &) = delete;

    // Throws std::system_error if the peer can't be reached within 5 seconds.
    void connect(const std::string &host, int port);
    void disconnect();
    int get_connection_state() const;

    // Authenticates with the secret of the daemon. Required again after each reconnect. If the secret is wrong, the
    // daemon closes the connection: see AuthenticationRefused. No other error indicates a wrong secret.
    void authenticate(const std::string &secret);

    void set_auto_reconnect(bool auto_reconnect); // on by default
    bool get_auto_reconnect() const;

    // Time that devices have to answer, 2.5 seconds by default.
    void set_timeout(double seconds);
    double get_timeout() const;

    // Asks every device to announce itself.
    void enumerate();

    // An empty handler removes the registered one.
    void register_callback(Callback<int> callback, std::function<void(int reason)> handler);
    void register_callback(Callback<Identity, uint8_t> callback,
                           std::function<void(const Identity &identity, int enumeration_type)> handler);

    // Sets the function that handles exceptions thrown by handlers of any connection. It is called in the catch block;
    // the default prints the exception. Set it before the first connect().
    static void set_exception_hook(std::function<void()> hook);

    // A semaphore that starts at 1, for threads that wait until a handler calls unwait().
    void wait();
    void unwait();

    // Requests to a main board about its module ports, 'a' to 'd'.
    struct ADCCalibration {
        int16_t offset, gain;
    };
    ADCCalibration get_adc_calibration(const Device &board);
    void adc_calibrate(const Device &board, char port);
    std::string read_quorblet_uid(const Device &board, char port);
    void write_quorblet_uid(const Device &board, char port, const std::string &uid);

    // Returns a pointer that expires with the last copy of device, to find copies that are left behind.
    static std::weak_ptr<const void> observe(const Device &device);

private:
    std::shared_ptr<ConnectionCore> core_;

    friend class Device;
};
