#pragma once

#include "bindings/callback.h"
#include "bindings/device.h"

#include <functional>
#include <memory>
#include <string>

class ConnectionCore;
struct ConnectionTiming;

// One TCP connection to the device daemon or to a main board's network extension. It finds the answers to the devices'
// requests, delivers callbacks, notices a dead peer and reconnects by itself. Every function may be called from any
// thread. Handlers run on the connection's callback thread, one at a time, and may call devices and disconnect.
class IPConnection {
public:
    static constexpr int ENUMERATION_TYPE_AVAILABLE = 0;    // the device answers enumerate()
    static constexpr int ENUMERATION_TYPE_CONNECTED = 1;    // it was just plugged in or restarted
    static constexpr int ENUMERATION_TYPE_DISCONNECTED = 2; // it is gone; only its UID is meaningful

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
    explicit IPConnection(const ConnectionTiming &timing); // for tests, which can't wait
    ~IPConnection();                                       // calls no handler any more
    IPConnection(const IPConnection &) = delete;
    IPConnection &operator=(const IPConnection &) = delete;

    // Throws std::system_error if the peer can't be reached within 5 seconds.
    void connect(const std::string &host, int port);
    void disconnect();
    int get_connection_state() const;

    // Proves that we know the daemon's secret, which is needed again after every reconnect. A daemon that doesn't agree
    // closes the connection: see AuthenticationRefused. No other error says anything about the secret.
    void authenticate(const std::string &secret);

    void set_auto_reconnect(bool auto_reconnect);
    bool get_auto_reconnect() const;

    // How long a device may take to answer, 2.5 seconds at first.
    void set_timeout(double seconds);
    double get_timeout() const;

    // Asks every device to announce itself.
    void enumerate();

    // An empty handler removes the one there is.
    void register_callback(Callback<int> callback, std::function<void(int reason)> handler);
    void register_callback(Callback<Identity, uint8_t> callback,
                           std::function<void(const Identity &identity, int enumeration_type)> handler);

    // What becomes of an exception that leaves a handler of any connection. The hook is called in its catch block; at
    // first it prints. Set it before the first connect().
    static void set_exception_hook(std::function<void()> hook);

    // A counter of one, for threads that wait until a handler lets them go.
    void wait();
    void unwait();

    // Requests to a main board on behalf of one of its module ports, 'a' to 'd'.
    struct ADCCalibration {
        int16_t offset, gain;
    };
    ADCCalibration get_adc_calibration(const Device &board);
    void adc_calibrate(const Device &board, char port);
    std::string read_quorblet_uid(const Device &board, char port);
    void write_quorblet_uid(const Device &board, char port, const std::string &uid);

    // Expires with the last handle on the device, so that one can find out whether any is left behind.
    static std::weak_ptr<const void> observe(const Device &device);

private:
    std::shared_ptr<ConnectionCore> core_;

    friend class Device;
};
