#pragma once

#include "bindings/ip_connection.h"
#include "bindings/link.h"
#include "bindings/packet.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <unordered_map>
#include <variant>

struct ConnectionTiming {
    std::chrono::milliseconds connect_time_limit{5000};
    std::chrono::milliseconds probe_interval{5000};
    std::chrono::milliseconds pause{100};           // before a loss is reported, and between reconnect attempts
    std::chrono::milliseconds silence_limit{15000}; // the link is lost if sent data stays unacknowledged this long
};

// State of an IPConnection, shared with its devices. Calls to a device whose connection was destroyed can therefore
// still fail with NOT_CONNECTED.
//
// One mutex guards the state, including the handlers and pending answers of devices. It is never held while a socket
// blocks, a thread is joined, or a handler runs or is destroyed, and so never for long. Each link is reported as
// connected before its first callback, and as disconnected exactly once, because these events are queued under the same
// lock under which `link_` changes.
class ConnectionCore : public std::enable_shared_from_this<ConnectionCore> {
public:
    using ReasonHandler = std::function<void(int reason)>;
    using EnumerateHandler = std::function<void(const Identity &, int enumeration_type)>;
    using PayloadHandler = std::function<void(std::span<const uint8_t> payload)>;

    struct Packet {
        std::array<uint8_t, 72> bytes; // no callback is longer

        operator std::span<const uint8_t>() const { return {bytes.data(), get_length_from_data(bytes)}; }
    };

    explicit ConnectionCore(const ConnectionTiming &timing) : timing(timing) {}

    // For IPConnection.
    void connect(const std::string &host, int port);
    void disconnect();
    void end(); // disconnects without reporting it, and ends the callback thread
    int get_connection_state() const;
    void set_auto_reconnect(bool auto_reconnect);
    bool get_auto_reconnect() const;
    void set_timeout(double seconds);
    double get_timeout() const;
    void set_handler(int callback_id, ReasonHandler handler);
    void set_handler(EnumerateHandler handler);
    static void report_exception(); // call it in a catch block, for exceptions thrown by handlers
    void wait();
    void unwait();

    std::mutex authentication_mutex; // allows one handshake at a time, and guards the nonce
    uint32_t next_authentication_nonce = 0;

    // For devices.
    void add_device(DeviceCore &device);
    void remove_device(DeviceCore &device);
    void set_handler(DeviceCore &device, int callback_id, PayloadHandler handler, size_t payload_size);
    std::shared_ptr<const PayloadHandler> find_handler(const DeviceCore &device, int callback_id) const;
    void clear_handlers(DeviceCore &device);
    // Returns the payload of the answer. It is empty if response_expected is false.
    Payload request(DeviceCore &device, const FunctionInfo &function, std::span<const uint8_t> payload,
                    bool response_expected);
    void broadcast(int function_id);

    // For the link.
    int next_sequence_number() { return int(sequence_number_++ % 15) + 1; }
    // Handles all complete packets and removes them from bytes. Returns false if a packet has an invalid length.
    bool route(const Link &link, std::span<const uint8_t> &bytes);
    void lose(Link &link, int reason);

    const ConnectionTiming timing;

private:
    struct Event {
        int callback_id, reason;
        std::shared_ptr<Link> lost_link; // set only if the event reports a loss
    };

    using Lock = std::unique_lock<std::mutex>;

    void open(Lock &lock, int connect_reason);
    void withdraw_reconnect();
    void cancel_attempt();
    void report_loss(int reason);
    std::shared_ptr<Link> take_link();
    void queue_event(int callback_id, int reason, std::shared_ptr<Link> lost_link = nullptr);
    void queue_packet(std::span<const uint8_t> packet);
    void count_start(std::span<const uint8_t> announcement);
    void route_packet(std::span<const uint8_t> packet);
    bool send(std::span<const uint8_t> packet);

    void run_callbacks();
    void deliver(const Event &event);
    void deliver(const Packet &packet);
    void deliver_enumerate(std::span<const uint8_t> payload);
    void deliver_to_device(const Packet &packet);
    void hold_back(DeviceCore &device, const Packet &callback, Lock &lock);
    void call_handlers(DeviceCore &device, const Packet &callback);
    void reconnect(const Link &lost_link);
    std::chrono::duration<double> capped_timeout() const {
        return std::chrono::duration<double>(std::min(timeout_, 1e9)); // larger values would overflow the clock
    }
    bool on_callback_thread() const { return std::this_thread::get_id() == callback_thread_id_; }

    std::atomic<uint64_t> sequence_number_ = 0;

    mutable std::mutex mutex_;
    std::condition_variable changed_; // notified of all changes; of those to queue_ only if it was full

    std::string host_;
    int port_ = 0;
    double timeout_ = 2.5;
    bool auto_reconnect_ = true;
    bool ended_ = false;
    int permits_ = 1;

    // The states of a connection:
    //
    //                 link_   attempt_   reconnect_after_   reconnecting_
    //   closed        -       -          -                  false
    //   connecting    -       set        -                  false           in connect()
    //   open          set     -          -                  false
    //   lost          -       -          the lost link      false           until the callback thread has reported it
    //   reconnecting  -       set or -   the lost link      true            during an attempt, or the pause after it
    //
    // Resetting attempt_ cancels the attempt. Resetting reconnect_after_ ends the reconnecting: connect(), disconnect()
    // and set_auto_reconnect(false) do so. Without automatic reconnecting, "closed" follows "lost".
    std::shared_ptr<Link> link_;
    std::shared_ptr<TcpSocket> attempt_;
    const Link *reconnect_after_ = nullptr; // never dereferenced
    bool reconnecting_ = false;

    std::unordered_map<uint32_t, DeviceCore *> devices_;
    std::array<std::shared_ptr<ReasonHandler>, 2> reason_handlers_;
    std::shared_ptr<EnumerateHandler> enumerate_handler_;

    std::vector<std::variant<Packet, Event>> queue_;
    std::condition_variable queued_;
    bool drop_packets_ = false; // packets that the callback thread has already taken from the queue
    uint64_t events_queued_ = 0, events_delivered_ = 0;
    const DeviceCore *running_device_ = nullptr; // the device whose handler is running

    std::thread callback_thread_;
    std::thread::id callback_thread_id_;
};
