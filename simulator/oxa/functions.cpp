#include "simulator/oxa/functions.h"

#include "simulator/daemon_behaviour.h"
#include "simulator/simulator.h"

namespace simulated_oxa {

namespace {

constexpr size_t LOG_SIZE = 20'000;

} // namespace

void after_answer(SimulatedDevice &device, std::function<void()> f) {
    static std::atomic<unsigned> number = 0;
    device.after("board " + std::to_string(++number), 0ms, std::move(f));
}

void Functions::add(std::string_view name, Handler handler, std::function<void(const json &, int)> report) {
    const FunctionInfo &function = *device_.device_class().find_function(name);
    device_.answer(name,
                   [this, &function, handler = std::move(handler), report = std::move(report)](const json &values) {
                       if (values.is_object())
                           return answer(function, values, handler, report);
                       std::string_view form = function.request; // a single argument is a bare value
                       return answer(function, {{std::string(take_field(form).name), values}}, handler, report);
                   });
}

json Functions::answer(const FunctionInfo &function, const json &arguments, const Handler &handler,
                       const std::function<void(const json &, int)> &report) {
    log(function.name, arguments);
    const Trouble trouble = take_trouble(log_.back());
    int code = trouble.error_code;
    Values result;
    if (code == 0) {
        try {
            if (auto session = arguments.find("session_id"); session != arguments.end())
                objects_.check_session(*session);
            result = handler(arguments);
        } catch (const Failure &failure) {
            code = failure.code;
        }
    }
    if (code != 0 && report)
        report(arguments, code);

    json answer;
    if (!function.response.empty()) {
        Values values = payload_to_list(Bytes(size_t(payload_size(function.response))), function.response);
        values[0] = code;
        std::move(result.begin(), result.end(), values.begin() + 1);
        answer = values.size() == 1 ? values[0] : json(values);
    }
    if (trouble.disconnect)
        simulator_.close_connections();
    if (trouble.no_answer || trouble.delay > 0ms)
        throw LateAnswer{answer, trouble.no_answer ? milliseconds::max() : trouble.delay};
    return answer;
}

void Functions::fail(const std::string &function, const Trouble &trouble, int number) {
    if (!device_.device_class().find_function(function))
        throw std::invalid_argument("The board has no function " + function);
    expected_[function].push_back({trouble, number});
}

Trouble Functions::take_trouble(const Call &call) {
    auto found = expected_.find(call.function);
    if (found == expected_.end())
        return {};
    Trouble now;
    for (Expected &expected : found->second) {
        const std::string &about = expected.trouble.about;
        if (!about.empty() && std::find(call.arguments.begin(), call.arguments.end(), about) == call.arguments.end())
            continue;
        if (--expected.number <= 0 && expected.trouble.times-- > 0)
            now = expected.trouble;
    }
    std::erase_if(found->second, [](const Expected &expected) { return expected.trouble.times <= 0; });
    return now;
}

void Functions::log(std::string_view function, const json &arguments) {
    const bool moves_data = function.starts_with("write_file");
    json named = json::object();
    for (const auto &[name, value] : arguments.items()) {
        if (moves_data && name == "buffer")
            continue;
        const bool is_object = name.ends_with("_id") && name != "session_id";
        const AnyObject object = is_object ? objects_.look_up(value) : nullptr;
        if (const auto *list = dynamic_cast<const List *>(object.get()))
            named[name] = list->texts();
        else
            named[name] = object ? json(object->text()) : value;
    }
    log_.push_back({std::string(function), std::move(named)});
    if (log_.size() > LOG_SIZE)
        log_.pop_front();
}

std::vector<Call> Functions::calls(const std::string &function) const {
    std::vector<Call> calls;
    for (const Call &call : log_) {
        if (function.empty() || call.function == function)
            calls.push_back(call);
    }
    return calls;
}

} // namespace simulated_oxa
