#pragma once

#include "simulator/simulated_device.h"

#include <condition_variable>
#include <deque>
#include <unordered_map>

// A device daemon with simulated devices, on a port of its own:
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
// Every function may be called from any thread, and has taken effect when it returns.
class Simulator {
public:
    // Port 0 takes a free one.
    explicit Simulator(int port = 0);
    ~Simulator();

    int port() const { return server_->port(); }

    // Connects a device and announces it. It stays valid as long as the simulator, even after it was unplugged.
    template <class Class> SimulatedDevice &plug(const std::string &uid, const Placement &placement = {}) {
        return plug(*find_device_class(Class::DEVICE_IDENTIFIER), uid, placement);
    }
    SimulatedDevice &plug(std::string_view kind, const std::string &uid, const Placement &placement = {});
    SimulatedDevice &plug(const DeviceClass &kind, const std::string &uid, const Placement &placement = {});

    // By the short name, such as "temperature_v2". Throws for one that there isn't.
    static const DeviceClass &find_kind(std::string_view name);
    static std::string list_kinds(); // all the names, in lines

    // Takes a device away, with everything that is plugged into it.
    void unplug(const std::string &uid);

    SimulatedDevice &device(const std::string &uid);
    std::vector<SimulatedDevice *> devices(); // those plugged in

    // Clients must prove from now on that they know it. Without one, the daemon closes the connection of whoever tries.
    void set_secret(const std::string &secret);

    // Every request, broadcasts ("enumerate", "disconnect_probe") and authentication included.
    std::vector<Request> requests();

    // Returns whether the condition came true. It is tried again after every request and every change of the clients.
    bool wait_for(const std::function<bool()> &condition, milliseconds timeout = 60s);

    // Periodic callbacks come so many times as often as configured, for what takes thousands of them.
    void set_callback_speed(int factor);

    int client_count();
    void close_connections();
    void refuse_connections(bool refuse);
    void set_manners(const PacketServer::Manners &manners);
    // Sends bytes as they are to every client.
    void send(const Bytes &bytes);

private:
    struct LogEntry {
        EventLoop::Clock::time_point time;
        int client;
        const SimulatedDevice *device; // none for the daemon itself
        const FunctionInfo *function;
        Bytes arguments;
        bool response_expected;

        Request decode() const;
    };

    void receive(PacketServer::Client &client, std::span<const uint8_t> packet);
    void authenticate(PacketServer::Client &client, std::span<const uint8_t> packet);
    void restart(const SimulatedDevice &device); // with everything that is plugged into it
    void start_written(SimulatedDevice &device); // with the firmware and the UID that clients have written
    SimulatedDevice *find_parent(const SimulatedDevice &device) const;
    void log(LogEntry entry);
    void notify();
    char find_free_position(const DeviceClass &kind, const std::string &parent) const;
    std::vector<SimulatedDevice *> get_branch(const std::string &uid) const; // the device and all above it
    void send_to_all(std::span<const uint8_t> packet);

    EventLoop loop_;
    const EventLoop::Clock::time_point start_ = EventLoop::Clock::now();
    std::string secret_;
    int callback_speed_ = 1;
    std::vector<std::unique_ptr<SimulatedDevice>> devices_; // in the order of plugging, unplugged ones included
    std::unordered_map<uint32_t, SimulatedDevice *> plugged_;
    std::deque<LogEntry> log_;
    size_t logged_ = 0; // ever, while the log keeps only the latest
    std::unique_ptr<PacketServer> server_;

    std::mutex change_mutex_;
    std::condition_variable changed_;
    size_t changes_ = 0;

    friend class CallbackSchedule;
    friend class SimulatedDevice;
};
