#pragma once

#include "simulator/device_rules.h"
#include "simulator/event_loop.h"
#include "simulator/packet_server.h"
#include "simulator/payload_json.h"
#include "simulator/streams.h"

class CallbackSchedule;
class Simulator;

using namespace std::chrono_literals;
using std::chrono::milliseconds;

// Where a device sits and what it says of itself.
struct Placement {
    std::string parent = "0"; // UID of the board that it is plugged into
    char position = 0;        // port or place in the stack; 0 takes the next free one
    std::array<uint8_t, 3> firmware = {2, 4, 10}, hardware = {1, 0, 0};
    int identifier = 0; // when it should be that of another kind
};

// How a device treats a request.
struct Fault {
    bool silent = false;
    milliseconds delay{0};
    int error_code = 0;    // 1 invalid parameter, 2 not supported, 3 unknown error
    int missing_bytes = 0; // by which the answer is too short
    int requests = 0;      // that it treats so; 0 for all
};

// Thrown by a handler to answer with an error code.
struct Refusal {
    int error_code;
};

// A request as it arrived. Values are as in payload_to_json: a single argument is the bare value.
struct Request {
    EventLoop::Clock::time_point time;
    int client; // counted from 1
    std::string uid, function;
    json values;
    bool response_expected;
};

// One device behind the simulated daemon. From the tables of its kind alone it answers every function, stores what
// setters write and sends callbacks as they are configured. Every function may be called from any thread.
class SimulatedDevice {
public:
    ~SimulatedDevice();

    const std::string &uid() const { return uid_; }
    const DeviceClass &device_class() const { return class_; }
    std::array<uint8_t, 3> firmware() const; // which it may have been given later
    int identifier() const { return placement_.identifier ? placement_.identifier : std::abs(class_.identifier); }

    // What a getter answers, for all arguments or for certain ones. An object may leave out fields, which then stay.
    // Streams are set as a whole, by their high-level name: set("get_spectrum", {1, 2, 3}).
    void set(std::string_view function, const json &value, const json &arguments = nullptr);
    json get(std::string_view function, const json &arguments = nullptr);

    // The ports where devices of its kind sit on its board, itself included.
    std::string ports_of_kind() const;
    // The others of its kind that are plugged in, for what goes over a bus.
    std::vector<SimulatedDevice *> others_of_kind() const;

    // Sends a callback to every client: callback("CALLBACK_ILLUMINANCE", 77). What doesn't fit into a packet goes out
    // in chunks.
    void callback(std::string_view name, const json &values = json::array());

    // The requests to this device or to one of its functions, oldest first.
    std::vector<Request> requests(std::string_view function = {});
    // Waits for the next request to the function that no earlier call has returned. Throws if none comes in time.
    Request wait_for_request(std::string_view function, milliseconds timeout = 60s);

    // Misbehaves from now on, for one function or for all. misbehave({}) makes up for everything.
    void misbehave(const Fault &fault, std::string_view function = {});

    // The memory for its firmware; of a board, also that for the module at one of its ports.
    Bytes flash(char port = 0) const;
    void write_flash(size_t address, const Bytes &data, char port = 0);
    // Starts it anew, with everything that is plugged into it. Firmware and UIDs that were written count from then on.
    void restart();

    // For the files in devices/, and for tests that need more than values. Handlers get the arguments as JSON, or
    // nothing.

    // Computes what a getter answers (a stream by its high-level name), or what a periodic callback carries, as long as
    // nobody has set it.
    template <class F> void live(std::string_view name, F f) { set_source(name, make_handler(std::move(f))); }
    // Handles a function in place of the tables. The result is the answer.
    template <class F> void answer(std::string_view function, F f) { add_handler(function, make_handler(f), true); }
    // Called after a function was handled.
    template <class F> void on(std::string_view function, F f) { add_handler(function, make_handler(f), false); }
    // Called after a client or a test has changed what a getter answers.
    void on_change(std::string_view getter, std::function<void()> f);
    // As set, but forgotten on reset, like what clients set.
    void store(std::string_view function, const json &value, const json &arguments = nullptr);

    // Timers go by their name: a new one replaces the old. A reset ends those that run once.
    void after(const std::string &name, milliseconds time, std::function<void()> f);
    void every(const std::string &name, milliseconds interval, std::function<void()> f);
    void cancel(const std::string &name);
    int remaining(const std::string &name); // in milliseconds

    // Since the simulator started.
    double seconds() const;

private:
    using Handler = std::function<json(const json &arguments)>;
    // By function id and arguments. No arguments stand for all.
    using Answers = std::map<int, std::map<Bytes, Bytes>>;

    // Where a value that a test speaks of is kept.
    struct Place {
        const FunctionInfo &function;
        bool stream;
        Bytes arguments;
    };

    SimulatedDevice(Simulator &simulator, const DeviceClass &device_class, const std::string &uid,
                    const Placement &placement);

    template <class F> static Handler make_handler(F f) {
        return [f = std::move(f)](const json &arguments) mutable -> json {
            auto call = [&] {
                if constexpr (std::is_invocable_v<F &, const json &>)
                    return f(arguments);
                else
                    return f();
            };
            if constexpr (std::is_void_v<decltype(call())>)
                return call(), nullptr;
            else
                return call();
        };
    }

    void set_source(std::string_view name, Handler source);
    void add_handler(std::string_view function, Handler handler, bool alone);
    void put(Answers &answers, std::string_view function, const json &value, const json &arguments);

    const FunctionInfo &find_function(std::string_view name) const;
    Place look_up(std::string_view name, const json &arguments) const;
    void receive(PacketServer::Client &client, std::span<const uint8_t> packet);
    Bytes execute(const FunctionInfo &function, const Bytes &arguments);
    Bytes get_answer(const FunctionInfo &function, const Bytes &arguments) const;
    Bytes get_start_answer(const FunctionInfo &function) const;
    void apply(const FunctionInfo &setter, const Bytes &request);
    void changed(const FunctionInfo &getter, const Bytes &arguments);
    Bytes read_counter(const FunctionInfo &getter, Bytes arguments);
    Bytes move_chunk(const FunctionInfo &function, const Bytes &request);
    void reset();

    static constexpr int ENUMERATION_TYPE_AVAILABLE = 0, ENUMERATION_TYPE_CONNECTED = 1,
                         ENUMERATION_TYPE_DISCONNECTED = 2;

    json get_identity() const;
    Bytes make_packet(int function_id, std::span<const uint8_t> payload) const;
    void announce(int enumeration_type);

    Simulator &simulator_;
    const DeviceClass &class_;
    const DeviceRules &rules_;
    std::string uid_;
    uint32_t wire_uid_;
    Placement placement_;
    bool plugged_ = true;

    Answers settings_; // by clients, forgotten on reset
    Answers values_;   // by the test or the device's own file
    std::map<std::string, Handler, std::less<>> sources_;
    std::map<int, Handler> answerers_, listeners_;
    std::map<int, std::function<void()>> change_listeners_;
    StreamStore streams_;
    std::map<char, Bytes> flash_; // by port, under 0 its own
    std::map<std::string, EventLoop::Timer> timers_, tickers_;
    std::unique_ptr<CallbackSchedule> schedule_;
    std::map<int, Fault> faults_;   // under -1 for every function
    std::map<int, size_t> awaited_; // number of the last request that wait_for_request returned

    friend class CallbackSchedule;
    friend class Simulator;
};
