#include "simulator/simulated_device.h"

#include "bindings/uid.h"
#include "simulator/behaviour.h"
#include "simulator/callback_schedule.h"
#include "simulator/daemon_behaviour.h"
#include "simulator/simulator.h"

#include <iostream>

namespace {

constexpr uint8_t CALLBACK_ENUMERATE = 253;

Bytes to_bytes(const Payload &payload) {
    return {payload.bytes.begin(), payload.bytes.begin() + payload.size};
}

uint32_t to_wire_uid(const std::string &uid) {
    uint64_t value = base58decode(uid);
    return value > UINT32_MAX ? uid64_to_uid32(value) : uint32_t(value);
}

// Returns the initial value of a character field, where NUL would be invalid.
char get_start_character(std::string_view field) {
    if (field == "option")
        return 'x';
    if (field == "direction")
        return 'i';
    if (field == "ns")
        return 'N';
    if (field == "ew")
        return 'E';
    if (field == "system_code")
        return 'A';
    return 'n'; // no parity, no group
}

} // namespace

SimulatedDevice::SimulatedDevice(Simulator &simulator, const DeviceClass &device_class, const std::string &uid,
                                 const Placement &placement)
    : simulator_(simulator),
      class_(device_class),
      rules_(DeviceRules::of(device_class)),
      uid_(uid),
      wire_uid_(to_wire_uid(uid)),
      placement_(placement),
      schedule_(std::make_unique<CallbackSchedule>(*this)) {
    Behaviour::equip(*this);
    DaemonBehaviour::equip(*this, simulator);
}

SimulatedDevice::~SimulatedDevice() = default;

const FunctionInfo &SimulatedDevice::find_function(std::string_view name) const {
    if (const FunctionInfo *function = rules_.find_function(name))
        return *function;
    throw std::invalid_argument(std::string(class_.class_name) + " has no function " + std::string(name));
}

void SimulatedDevice::set(std::string_view function, const json &value, const json &arguments) {
    simulator_.loop_.run([&] { put(values_, function, value, arguments); });
}

void SimulatedDevice::store(std::string_view function, const json &value, const json &arguments) {
    simulator_.loop_.run([&] { put(settings_, function, value, arguments); });
}

void SimulatedDevice::put(Answers &answers, std::string_view name, const json &value, const json &arguments) {
    auto [function, stream, key] = look_up(name, arguments);
    if (stream)
        return streams_.set(std::string(name), key, value);

    json whole = value;
    if (value.is_object()) {
        whole = payload_to_json(get_answer(function, key), function.response);
        whole.update(value);
    }
    Bytes answer = to_bytes(json_to_payload(whole, function.response));
    if (key.empty()) {
        settings_.erase(function.id);
        answers.erase(function.id);
    } else {
        settings_[function.id].erase(key);
    }
    answers[function.id][key] = std::move(answer);
    changed(function, key);
}

json SimulatedDevice::get(std::string_view name, const json &arguments) {
    return simulator_.loop_.run([&]() -> json {
        auto [function, stream, key] = look_up(name, arguments);
        if (stream)
            return streams_.get(std::string(name), key);
        return payload_to_json(get_answer(function, key), function.response);
    });
}

SimulatedDevice::Place SimulatedDevice::look_up(std::string_view name, const json &arguments) const {
    const FunctionInfo *low_level = rules_.find_function(std::string(name) + "_low_level");
    bool stream = low_level && !rules_.find_function(name);
    const FunctionInfo &function = stream ? *low_level : find_function(name);
    std::string_view form = StreamStore::get_arguments_form(function);
    return {function, stream, arguments.is_null() ? Bytes() : to_bytes(json_to_payload(arguments, form))};
}

std::string SimulatedDevice::ports_of_kind() const {
    return simulator_.loop_.run([&] {
        std::string ports;
        for (const auto &[uid, device] : simulator_.plugged_) {
            if (&device->class_ == &class_ && device->placement_.parent == placement_.parent)
                ports += device->placement_.position;
        }
        return ports;
    });
}

std::vector<SimulatedDevice *> SimulatedDevice::others_of_kind() const {
    std::vector<SimulatedDevice *> others = simulator_.devices();
    std::erase_if(others, [&](const SimulatedDevice *device) { return device == this || &device->class_ != &class_; });
    return others;
}

std::string SimulatedDevice::uid() const {
    return simulator_.loop_.run([&] { return uid_; });
}

std::array<uint8_t, 3> SimulatedDevice::firmware() const {
    return simulator_.loop_.run([&] { return placement_.firmware; });
}

Bytes SimulatedDevice::flash(char port) const {
    return simulator_.loop_.run([&] {
        const auto memory = flash_.find(port);
        return memory == flash_.end() ? Bytes() : memory->second;
    });
}

void SimulatedDevice::write_flash(size_t address, const Bytes &data, char port) {
    simulator_.loop_.run([&] {
        Bytes &memory = flash_[port];
        memory.resize(std::max(memory.size(), address + data.size()));
        std::ranges::copy(data, memory.begin() + std::ptrdiff_t(address));
    });
}

void SimulatedDevice::restart() {
    simulator_.loop_.run([&] { simulator_.restart(*this); });
}

void SimulatedDevice::callback(std::string_view name, const json &values) {
    simulator_.loop_.run([&] {
        for (const CallbackInfo &callback : class_.callbacks) {
            if (callback.name == name)
                return simulator_.send_to_all(make_packet(callback.id, json_to_payload(values, callback.payload)));
        }
        for (const HighLevelCallbackInfo &callback : class_.high_level_callbacks) {
            if (callback.name != name)
                continue;
            std::string_view form = class_.find_callback(-callback.id)->payload;
            for (const json &chunk : cut_callback(callback, form, values))
                simulator_.send_to_all(make_packet(-callback.id, json_to_payload(chunk, form)));
            return;
        }
        throw std::invalid_argument(std::string(class_.class_name) + " has no callback " + std::string(name));
    });
}

std::vector<Request> SimulatedDevice::requests(std::string_view function) {
    std::vector<Request> requests;
    simulator_.loop_.run([&] {
        for (const auto &entry : simulator_.log_) {
            if (entry.device == this && (function.empty() || entry.function->name == function))
                requests.push_back(entry.decode());
        }
    });
    return requests;
}

Request SimulatedDevice::wait_for_request(std::string_view name, milliseconds timeout) {
    const FunctionInfo &function = find_function(name);
    std::optional<Request> request;
    auto find_next = [&] {
        return simulator_.loop_.run([&] {
            size_t &awaited = awaited_[function.id];
            size_t first = simulator_.logged_ - simulator_.log_.size();
            for (size_t number = std::max(awaited, first); number < simulator_.logged_; ++number) {
                const auto &entry = simulator_.log_[number - first];
                if (entry.device == this && entry.function == &function) {
                    request = entry.decode();
                    awaited = number + 1;
                    return true;
                }
            }
            return false;
        });
    };
    if (!simulator_.wait_for(find_next, timeout))
        throw std::runtime_error("No request " + std::string(name) + " to " + uid());
    return *request;
}

void SimulatedDevice::misbehave(const Fault &fault, std::string_view function) {
    simulator_.loop_.run([&] {
        if (function.empty())
            faults_.clear();
        faults_[function.empty() ? -1 : find_function(function).id] = fault;
    });
}

void SimulatedDevice::set_source(std::string_view name, Handler source) {
    simulator_.loop_.run([&] { sources_.insert_or_assign(std::string(name), std::move(source)); });
}

void SimulatedDevice::add_handler(std::string_view function, Handler handler, bool alone) {
    simulator_.loop_.run([&] {
        auto &handlers = alone ? answerers_ : listeners_;
        handlers.insert_or_assign(find_function(function).id, std::move(handler));
    });
}

void SimulatedDevice::on_change(std::string_view getter, std::function<void()> f) {
    simulator_.loop_.run([&] { change_listeners_.insert_or_assign(find_function(getter).id, std::move(f)); });
}

void SimulatedDevice::after(const std::string &name, milliseconds time, std::function<void()> f) {
    simulator_.loop_.run([&] {
        timers_[name] = simulator_.loop_.after(time, [this, name, f = std::move(f)] {
            timers_.erase(name);
            f();
        });
    });
}

void SimulatedDevice::every(const std::string &name, milliseconds interval, std::function<void()> f) {
    simulator_.loop_.run([&] { tickers_[name] = simulator_.loop_.every(interval, std::move(f)); });
}

void SimulatedDevice::cancel(const std::string &name) {
    simulator_.loop_.run([&] {
        timers_.erase(name);
        tickers_.erase(name);
    });
}

int SimulatedDevice::remaining(const std::string &name) {
    return simulator_.loop_.run([&] {
        auto found = timers_.find(name);
        return found == timers_.end() ? 0 : int(std::chrono::ceil<milliseconds>(found->second.remaining()).count());
    });
}

double SimulatedDevice::seconds() const {
    return std::chrono::duration<double>(EventLoop::Clock::now() - simulator_.start_).count();
}

void SimulatedDevice::receive(PacketServer::Client &client, std::span<const uint8_t> packet) {
    int id = packet[5];
    bool response_expected = packet[6] & 8;
    auto answer = [this, header = Bytes(packet.begin(), packet.begin() + 8), client](Bytes payload, int error) {
        Bytes response = make_packet(header[5], payload);
        response[6] = header[6];
        response[7] = uint8_t(error << 6);
        simulator_.server_->send(client, response);
    };

    const FunctionInfo *function = rules_.find_function(id);
    if (!function) {
        if (response_expected)
            answer({}, 2);
        return;
    }
    Bytes arguments(packet.begin() + 8, packet.end());
    if (arguments.size() != size_t(payload_size(function->request))) {
        if (response_expected)
            answer({}, 1);
        return;
    }
    simulator_.log({EventLoop::Clock::now(), client.number, this, function, arguments, response_expected});

    auto found = faults_.find(id);
    if (found == faults_.end())
        found = faults_.find(-1);
    Fault fault = found == faults_.end() ? Fault() : found->second;
    if (fault.requests > 0 && --found->second.requests == 0)
        faults_.erase(found);
    if (fault.silent)
        return;

    int error = fault.error_code;
    Bytes payload;
    if (error == 0) {
        try {
            payload = execute(*function, arguments);
        } catch (const Refusal &refusal) {
            error = refusal.error_code;
        } catch (const LateAnswer &late) {
            if (late.delay == milliseconds::max())
                return;
            fault.delay = late.delay;
            if (!function->response.empty())
                payload = to_bytes(json_to_payload(late.answer, function->response));
        } catch (const std::exception &exception) {
            // An invalid value from the client, or a bug in the file of this kind.
            std::cerr << class_.url_part << ": " << function->name << ": " << exception.what() << std::endl;
            error = 1;
        }
    }
    if (function->response.empty() && !response_expected)
        return;
    payload.resize(payload.size() - std::min(payload.size(), size_t(fault.missing_bytes)));
    if (fault.delay == 0ms)
        return answer(payload, error);
    after("answer " + std::to_string(simulator_.logged_), fault.delay, [=] { answer(payload, error); });
}

Bytes SimulatedDevice::execute(const FunctionInfo &function, const Bytes &request) {
    if (auto handler = answerers_.find(function.id); handler != answerers_.end()) {
        json result = handler->second(payload_to_json(request, function.request));
        return function.response.empty() ? Bytes() : to_bytes(json_to_payload(result, function.response));
    }

    Bytes answer;
    if (function.name == "reset")
        simulator_.restart(*this);
    else if (StreamStore::is_written_by(function) || StreamStore::is_read_by(function))
        answer = move_chunk(function, request);
    else if (function.response.empty())
        apply(function, request);
    else
        answer = read_counter(function, request);

    if (auto handler = listeners_.find(function.id); handler != listeners_.end())
        handler->second(payload_to_json(request, function.request));
    return answer;
}

Bytes SimulatedDevice::get_answer(const FunctionInfo &function, const Bytes &arguments) const {
    static const Bytes EVERY;
    for (const Answers *answers : {&settings_, &values_}) {
        auto of_function = answers->find(function.id);
        if (of_function == answers->end())
            continue;
        for (const Bytes *key : {&arguments, &EVERY}) {
            if (auto found = of_function->second.find(*key); found != of_function->second.end())
                return found->second;
        }
    }
    // A source can compute the answer only for specific arguments.
    const bool complete = arguments.size() == size_t(payload_size(function.request));
    if (auto source = sources_.find(function.name); complete && source != sources_.end()) {
        json result = source->second(payload_to_json(arguments, function.request));
        return to_bytes(json_to_payload(result, function.response));
    }
    return get_start_answer(function);
}

Bytes SimulatedDevice::get_start_answer(const FunctionInfo &function) const {
    static const std::map<std::string_view, json> START_VALUES = {
        {"get_bootloader_mode", 1},   {"get_status_led_config", 3}, {"is_status_led_enabled", true},
        {"get_debounce_period", 100}, {"get_chip_temperature", 31},
    };
    if (function.name == "get_identity")
        return to_bytes(json_to_payload(get_identity(), function.response));
    if (function.name == "read_uid")
        return to_bytes(json_to_payload(wire_uid_, function.response));
    if (auto found = START_VALUES.find(function.name); found != START_VALUES.end())
        return to_bytes(json_to_payload(found->second, function.response));

    Bytes answer;
    for (std::string_view form = function.response; !form.empty();) {
        PayloadField field = take_field(form);
        answer.insert(answer.end(), size_t(field.size()),
                      field.type == 'c' ? uint8_t(get_start_character(field.name)) : uint8_t(0));
    }
    return answer;
}

void SimulatedDevice::apply(const FunctionInfo &function, const Bytes &request) {
    const DeviceRules::Setter &setter = rules_.find_setter(function);
    if (!setter.getter)
        return;
    const FunctionInfo &getter = *setter.getter;
    Bytes arguments, answer;
    if (setter.state) {
        arguments = request;
        // If the getter returns a number, 0 means on.
        answer = {uint8_t(getter.response == "!" ? *setter.state : !*setter.state)};
    } else if (setter.exact) {
        auto middle = request.begin() + payload_size(getter.request);
        arguments.assign(request.begin(), middle);
        answer.assign(middle, request.end());
    } else {
        json values = payload_to_json(request, function.request);
        if (!getter.request.empty())
            arguments = to_bytes(json_to_payload(values, getter.request));
        json result = payload_to_json(get_answer(getter, arguments), getter.response);
        if (result.contains("active"))
            result["active"] = true;
        for (auto &[name, value] : result.items())
            value = values.value(name, value);
        answer = to_bytes(json_to_payload(result, getter.response));
    }
    settings_[getter.id][arguments] = std::move(answer);
    changed(getter, arguments);
}

void SimulatedDevice::changed(const FunctionInfo &getter, const Bytes &arguments) {
    schedule_->changed(getter, arguments);
    if (auto listener = change_listeners_.find(getter.id); listener != change_listeners_.end())
        listener->second();
}

Bytes SimulatedDevice::read_counter(const FunctionInfo &getter, Bytes arguments) {
    // The last argument of a counter's getter tells whether to reset the counter after reading it.
    bool reset = getter.request.find("reset") != std::string_view::npos && std::exchange(arguments.back(), uint8_t(0));
    Bytes answer = get_answer(getter, arguments);
    if (reset) {
        settings_[getter.id][arguments] = Bytes(answer.size());
        changed(getter, arguments);
    }
    return answer;
}

Bytes SimulatedDevice::move_chunk(const FunctionInfo &function, const Bytes &request) {
    if (StreamStore::is_written_by(function)) {
        size_t accepted = streams_.write(function, request);
        return function.name == "write_low_level" ? Bytes{uint8_t(accepted)} : get_answer(function, request);
    }
    json chunk = payload_to_json(get_answer(function, request), function.response);
    std::function<json()> source;
    if (auto found = sources_.find(get_stream_name(function)); found != sources_.end())
        source = [&, &compute = found->second] { return compute(payload_to_json(request, function.request)); };
    streams_.read(function, request, source, chunk);
    return to_bytes(json_to_payload(chunk, function.response));
}

void SimulatedDevice::reset() {
    settings_.clear();
    timers_.clear();
    schedule_->clear();
}

json SimulatedDevice::get_identity() const {
    return {{"uid", uid_},
            {"connected_uid", placement_.parent},
            {"position", std::string(1, placement_.position)},
            {"hardware_version", placement_.hardware},
            {"firmware_version", placement_.firmware},
            {"device_identifier", identifier()}};
}

Bytes SimulatedDevice::make_packet(int function_id, std::span<const uint8_t> payload) const {
    Bytes packet(8 + payload.size());
    for (int i = 0; i < 4; ++i)
        packet[size_t(i)] = uint8_t(wire_uid_ >> (8 * i));
    packet[4] = uint8_t(packet.size());
    packet[5] = uint8_t(function_id);
    std::copy(payload.begin(), payload.end(), packet.begin() + 8);
    return packet;
}

void SimulatedDevice::announce(int enumeration_type) {
    Payload payload = json_to_payload(get_identity(), GET_IDENTITY.response);
    if (enumeration_type == ENUMERATION_TYPE_DISCONNECTED) // only the UID of a disconnected device is known
        std::fill(payload.bytes.begin() + 8, payload.bytes.end(), uint8_t(0));
    payload.bytes[size_t(payload.size++)] = uint8_t(enumeration_type);
    simulator_.send_to_all(make_packet(CALLBACK_ENUMERATE, payload));
}
