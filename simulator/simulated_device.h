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

// Where a device is plugged in, and its identity.
struct Placement {
    std::string parent = "0"; // UID of the board that it is plugged into
    char position = 0;        // port or position in the stack; 0 picks the next free one
    std::array<uint8_t, 3> firmware = {2, 4, 10}, hardware = {1, 0, 0};
    int identifier = 0; // overrides the identifier of its kind if not 0
};

// How a device mishandles requests.
struct Fault {
    bool silent = false;
    milliseconds delay{0};
    int error_code = 0;    // 1 invalid parameter, 2 not supported, 3 unknown error
    int missing_bytes = 0; // removed from the end of the answer
    int requests = 0;      // number of requests affected; 0 for all
};

// Thrown by a handler to answer with an error code.
struct Refusal {
    int error_code;
};

// A received request. values has the format of payload_to_json(): a single argument is a bare value.
struct Request {
    EventLoop::Clock::time_point time;
    int client; // counted from 1
    std::string uid, function;
    json values;
    bool response_expected;
};

// A device behind the simulated daemon. Needs only the function tables of its kind to answer all requests, store the
// values of setters, and send callbacks as configured. All functions may be called from any thread.
class SimulatedDevice {
public:
    ~SimulatedDevice();

    std::string uid() const; // like the firmware, may have changed since the device was plugged in
    std::array<uint8_t, 3> firmware() const;
    const DeviceClass &device_class() const { return class_; }
    int identifier() const { return placement_.identifier ? placement_.identifier : std::abs(class_.identifier); }

    // Sets the answer of a getter, for all arguments or only for the given ones. Fields that an object omits stay
    // unchanged. Streams are set as a whole, by their high-level name: set("get_spectrum", {1, 2, 3}).
    void set(std::string_view function, const json &value, const json &arguments = nullptr);
    json get(std::string_view function, const json &arguments = nullptr);

    // Returns the ports of all devices of this kind on the same board, including its own.
    std::string ports_of_kind() const;
    // Returns all other plugged-in devices of this kind, for kinds that communicate over a bus.
    std::vector<SimulatedDevice *> others_of_kind() const;

    // Sends a callback to every client: callback("CALLBACK_ILLUMINANCE", 77). A high-level callback is sent in chunks.
    void callback(std::string_view name, const json &values = json::array());

    // Returns the requests to this device, or only those to function, oldest first.
    std::vector<Request> requests(std::string_view function = {});
    // Waits for the first request to function that no earlier call has returned. Throws on a time-out.
    Request wait_for_request(std::string_view function, milliseconds timeout = 60s);

    // Applies fault to all further requests, or only to those to function. misbehave({}) removes all faults.
    void misbehave(const Fault &fault, std::string_view function = {});

    // Firmware memory of the device itself, or of the module at one of its ports.
    Bytes flash(char port = 0) const;
    void write_flash(size_t address, const Bytes &data, char port = 0);
    // Restarts the device and everything that is plugged into it. This activates any firmware and UIDs written before.
    void restart();

    // The functions below are for the files in devices/, and for tests that need more than fixed values. Handlers take
    // the arguments as JSON, or no parameter.

    // Lets f compute the answer of a getter or stream (by its high-level name) as long as none is set, or the values of
    // a periodic callback.
    template <class F> void live(std::string_view name, F f) { set_source(name, make_handler(std::move(f))); }
    // Replaces the default behaviour of function. f returns the answer.
    template <class F> void answer(std::string_view function, F f) { add_handler(function, make_handler(f), true); }
    // Calls f after the default behaviour of function.
    template <class F> void on(std::string_view function, F f) { add_handler(function, make_handler(f), false); }
    // Calls f after a client or a test has changed the answer of getter.
    void on_change(std::string_view getter, std::function<void()> f);
    // Like set(), but lost on reset, like the values set by clients.
    void store(std::string_view function, const json &value, const json &arguments = nullptr);

    // Timers are identified by name; a new one replaces the old one. A reset cancels only those of after().
    void after(const std::string &name, milliseconds time, std::function<void()> f);
    void every(const std::string &name, milliseconds interval, std::function<void()> f);
    void cancel(const std::string &name);
    int remaining(const std::string &name); // in milliseconds

    // Time since the simulator started.
    double seconds() const;

private:
    using Handler = std::function<json(const json &arguments)>;
    // By function ID and arguments. Empty arguments stand for all.
    using Answers = std::map<int, std::map<Bytes, Bytes>>;

    // Where an answer that a test sets or gets is stored.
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

    Answers settings_; // from clients and store(), lost on reset
    Answers values_;   // from set(), kept on reset
    std::map<std::string, Handler, std::less<>> sources_;
    std::map<int, Handler> answerers_, listeners_;
    std::map<int, std::function<void()>> change_listeners_;
    StreamStore streams_;
    std::map<char, Bytes> flash_; // by port; 0 for the device's own
    std::map<std::string, EventLoop::Timer> timers_, tickers_;
    std::unique_ptr<CallbackSchedule> schedule_;
    std::map<int, Fault> faults_;   // by function ID; -1 for all functions
    std::map<int, size_t> awaited_; // by function ID: request number at which wait_for_request() continues

    friend class CallbackSchedule;
    friend class Simulator;
};
