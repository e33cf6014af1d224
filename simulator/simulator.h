#pragma once

#include "simulator/simulated_device.h"

#include <condition_variable>
#include <deque>
#include <unordered_map>

// A device daemon with simulated devices, which listens on its own port:
//
//     Simulator simulator;
//     auto &master = simulator.plug<QuorbMaster>("6abc");
//     auto &color = simulator.plug<QuorbletColorV2>("xyz", {.parent = "6abc", .position = 'b', .firmware = {2, 0, 3}});
//     color.set("get_illuminance", 1234);
//
//     IPConnection connection;
//     connection.connect("127.0.0.1", simulator.port());
//     QuorbletColorV2 device("xyz", connection);
//     EXPECT_EQ(device.get_illuminance(), 1234);
//     device.set_light(true);
//     EXPECT_EQ(color.wait_for_request("set_light").values, true);
//
//     color.callback("CALLBACK_ILLUMINANCE", 77);
//     color.misbehave({.silent = true}, "get_color");
//     simulator.unplug("xyz");
//
// All functions may be called from any thread, and take effect before they return.
class Simulator {
public:
    // Port 0 picks a free one.
    explicit Simulator(int port = 0);
    ~Simulator();

    int port() const { return server_->port(); }

    // Plugs in and announces a device. The reference stays valid as long as the simulator, even after unplug().
    template <class Class> SimulatedDevice &plug(const std::string &uid, const Placement &placement = {}) {
        return plug(*find_device_class(Class::DEVICE_IDENTIFIER), uid, placement);
    }
    SimulatedDevice &plug(std::string_view kind, const std::string &uid, const Placement &placement = {});
    SimulatedDevice &plug(const DeviceClass &kind, const std::string &uid, const Placement &placement = {});

    // Finds a kind by its short name, such as "temperature_v2". Throws if there is none.
    static const DeviceClass &find_kind(std::string_view name);
    static std::string list_kinds(); // all short names, wrapped into lines

    // Unplugs a device and everything that is plugged into it.
    void unplug(const std::string &uid);

    SimulatedDevice &device(const std::string &uid);
    std::vector<SimulatedDevice *> devices(); // only those that are plugged in

    // From now on, clients must authenticate with secret. If it is empty, the daemon disconnects clients that try.
    void set_secret(const std::string &secret);

    // Returns all logged requests, including broadcasts ("enumerate", "disconnect_probe") and authentication.
    std::vector<Request> requests();

    // Waits until condition is true, or returns false after timeout. Checks it on every request and (dis)connection.
    bool wait_for(const std::function<bool()> &condition, milliseconds timeout = 60s);

    // Sends periodic callbacks factor times as often as configured, for tests that need thousands of them.
    void set_callback_speed(int factor);

    int client_count();
    void close_connections();
    void refuse_connections(bool refuse);
    void set_manners(const PacketServer::Manners &manners);
    // Sends raw bytes to every client.
    void send(const Bytes &bytes);

private:
    struct LogEntry {
        EventLoop::Clock::time_point time;
        int client;
        const SimulatedDevice *device; // null for the daemon itself
        const FunctionInfo *function;
        Bytes arguments;
        bool response_expected;

        Request decode() const;
    };

    void receive(PacketServer::Client &client, std::span<const uint8_t> packet);
    void authenticate(PacketServer::Client &client, std::span<const uint8_t> packet);
    void restart(const SimulatedDevice &device); // with everything that is plugged into it
    void start_written(SimulatedDevice &device); // activates the firmware and UID written by clients
    SimulatedDevice *find_parent(const SimulatedDevice &device) const;
    void log(LogEntry entry);
    void notify();
    char find_free_position(const DeviceClass &kind, const std::string &parent) const;
    std::vector<SimulatedDevice *> get_branch(const std::string &uid) const; // children first, the device itself last
    void send_to_all(std::span<const uint8_t> packet);

    EventLoop loop_;
    const EventLoop::Clock::time_point start_ = EventLoop::Clock::now();
    std::string secret_;
    int callback_speed_ = 1;
    std::vector<std::unique_ptr<SimulatedDevice>> devices_; // in the order of plug(), including unplugged ones
    std::unordered_map<uint32_t, SimulatedDevice *> plugged_;
    std::deque<LogEntry> log_;
    size_t logged_ = 0; // number of requests ever logged; log_ keeps only the latest
    std::unique_ptr<PacketServer> server_;

    std::mutex change_mutex_;
    std::condition_variable changed_;
    size_t changes_ = 0;

    friend class CallbackSchedule;
    friend class SimulatedDevice;
};
