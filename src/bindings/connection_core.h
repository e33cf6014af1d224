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
    std::chrono::milliseconds pause{100};           // before a loss is reported, and between attempts to reconnect
    std::chrono::milliseconds silence_limit{15000}; // a link that acknowledges nothing for so long is lost
};

// The state behind an IPConnection. Devices keep it alive, so that a call to a device whose connection was destroyed
// ends with NOT_CONNECTED.
//
// One mutex guards all of it, the devices' answers and handlers included. It is never held while a socket blocks, a
// thread is joined or a handler runs or dies, so nobody waits for it longer than a moment. Each link is reported as
// connected before it may deliver anything, and as disconnected exactly once, since the report is queued in the same
// moment in which `link_` changes.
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
    void end(); // disconnects without a word and ends the callback thread
    int get_connection_state() const;
    void set_auto_reconnect(bool auto_reconnect);
    bool get_auto_reconnect() const;
    void set_timeout(double seconds);
    double get_timeout() const;
    void set_handler(int callback_id, ReasonHandler handler);
    void set_handler(EnumerateHandler handler);
    static void report_exception(); // in the catch block of what left a handler
    void wait();
    void unwait();

    std::mutex authentication_mutex; // for one handshake at a time, and for the nonce
    uint32_t next_authentication_nonce = 0;

    // For devices.
    void add_device(DeviceCore &device);
    void remove_device(DeviceCore &device);
    void set_handler(DeviceCore &device, int callback_id, PayloadHandler handler, size_t payload_size);
    std::shared_ptr<const PayloadHandler> find_handler(const DeviceCore &device, int callback_id) const;
    void clear_handlers(DeviceCore &device);
    // Returns the payload of the answer, or an empty one if none is expected.
    Payload request(DeviceCore &device, const FunctionInfo &function, std::span<const uint8_t> payload,
                    bool response_expected);
    void broadcast(int function_id);

    // For the link.
    int next_sequence_number() { return int(sequence_number_++ % 15) + 1; }
    // Takes every whole packet off the front. False if the bytes can't be a packet.
    bool route(const Link &link, std::span<const uint8_t> &bytes);
    void lose(Link &link, int reason);

    const ConnectionTiming timing;

private:
    struct Event {
        int callback_id, reason;
        std::shared_ptr<Link> lost_link; // unless the event was requested
    };

    using Lock = std::unique_lock<std::mutex>;

    void open(Lock &lock, int connect_reason);
    void withdraw_reconnect();
    void cancel_attempt();
    void report_loss(int reason);
    std::shared_ptr<Link> take_link();
    void queue_event(int callback_id, int reason, std::shared_ptr<Link> lost_link = nullptr);
    void queue_packet(std::span<const uint8_t> packet);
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
    std::chrono::duration<double> patience() const {
        return std::chrono::duration<double>(std::min(timeout_, 1e9)); // the clock can't count further
    }
    bool on_callback_thread() const { return std::this_thread::get_id() == callback_thread_id_; }

    std::atomic<uint64_t> sequence_number_ = 0;

    mutable std::mutex mutex_;
    std::condition_variable changed_; // anything but the queue, unless it was full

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
    //   lost          -       -          the lost link      false           until the callback thread has told it
    //   reconnecting  -       set or -   the lost link      true            an attempt, or the pause after one
    //
    // Whoever takes attempt_ away cancels the attempt. Whoever takes reconnect_after_ away ends the search, as
    // connect(), disconnect() and set_auto_reconnect(false) do. After a loss without automatic reconnecting comes
    // "closed".
    std::shared_ptr<Link> link_;
    std::shared_ptr<TcpSocket> attempt_;
    const Link *reconnect_after_ = nullptr; // only compared
    bool reconnecting_ = false;

    std::unordered_map<uint32_t, DeviceCore *> devices_;
    std::array<std::shared_ptr<ReasonHandler>, 2> reason_handlers_;
    std::shared_ptr<EnumerateHandler> enumerate_handler_;

    std::vector<std::variant<Packet, Event>> queue_;
    std::condition_variable queued_;
    bool drop_packets_ = false; // those that the callback thread has already taken from the queue
    uint64_t events_queued_ = 0, events_delivered_ = 0;
    const DeviceCore *running_device_ = nullptr; // whose handler runs

    std::thread callback_thread_;
    std::thread::id callback_thread_id_;
};
