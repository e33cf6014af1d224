#include "simulator/callback_schedule.h"

#include "simulator/simulator.h"

namespace {

bool is_within(const json &value, char option, const json &minimum, const json &maximum) {
    switch (option) {
    case 'o':
        return value < minimum || value > maximum;
    case 'i':
        return value >= minimum && value <= maximum;
    case '<':
        return value < minimum;
    case '>':
        return value > minimum;
    default:
        return false;
    }
}

bool has_threshold(const json &settings) {
    std::string option = settings.is_object() ? settings.value("option", "x") : "x";
    return std::string_view("oi<>").find(option) != std::string_view::npos;
}

// Returns whether any component of the value reaches the threshold. Each of them may have its own limits.
bool is_reached(const json &settings, std::string_view settings_form, std::span<const uint8_t> values,
                std::string_view values_form) {
    if (!has_threshold(settings))
        return true;
    char option = settings["option"].get_ref<const std::string &>()[0];
    std::vector<json> limits;
    while (!settings_form.empty()) {
        PayloadField field = take_field(settings_form);
        if (field.name.starts_with("min") || field.name.starts_with("max"))
            limits.push_back(settings[std::string(field.name)]);
    }
    size_t component = 0;
    for (const json &value : payload_to_list(values, values_form)) {
        size_t limit = std::min(2 * component++, limits.size() - 2);
        if (is_within(value, option, limits[limit], limits[limit + 1]))
            return true;
    }
    return false;
}

} // namespace

void CallbackSchedule::changed(const FunctionInfo &getter, const Bytes &arguments) {
    for (const Rule &rule : device_.rules_.periodic_callbacks()) {
        if (&getter == rule.configuration || &getter == rule.threshold)
            configure(rule, arguments);
        for (auto &[key, running] : running_) {
            if (key.first != &rule)
                continue;
            if (&getter == rule.debounce) {
                running.period = milliseconds(std::max(1, device_.get(getter.name).get<int>()));
                start_timer(rule, running);
            }
            if (&getter == rule.getter && running.waiting) {
                tick(rule, running);
                start_timer(rule, running);
            }
        }
    }
}

void CallbackSchedule::configure(const Rule &rule, const Bytes &arguments) {
    const FunctionInfo &function = rule.threshold ? *rule.threshold : *rule.configuration;
    running_.erase({&rule, arguments});
    json settings = payload_to_json(device_.get_answer(function, arguments), function.response);
    bool on = rule.threshold ? has_threshold(settings) : (settings.is_object() ? settings["period"] : settings) != 0;
    if (!on || (!rule.getter && !device_.sources_.contains(rule.callback->name)))
        return;

    json period = settings.is_object() ? settings.value("period", json()) : settings;
    if (rule.threshold)
        period = rule.debounce ? device_.get(rule.debounce->name) : json(100);
    // With a "..._callback_period", unchanged values aren't sent. With a plain "..._period", they are.
    bool only_changes = settings.is_object() ? settings.value("value_has_to_change", false)
                                             : function.name.ends_with("_callback_period");
    Running &running = running_[{&rule, arguments}];
    running = {arguments, std::move(settings), milliseconds(std::max<int64_t>(1, period)), only_changes};
    if (rule.threshold)
        tick(rule, running);
    start_timer(rule, running);
}

void CallbackSchedule::start_timer(const Rule &rule, Running &running) {
    Simulator &simulator = device_.simulator_;
    running.timer = simulator.loop_.every(running.period / simulator.callback_speed_, [&] { tick(rule, running); });
}

void CallbackSchedule::tick(const Rule &rule, Running &running) {
    const FunctionInfo &function = rule.threshold ? *rule.threshold : *rule.configuration;
    running.waiting = false;
    Bytes values = get_values(rule, running.arguments);
    auto measured = std::span<const uint8_t>(values).subspan(running.arguments.size());
    std::string_view measured_form = rule.getter ? rule.getter->response : rule.callback->payload;
    if ((running.only_changes && values == running.last) ||
        !is_reached(running.settings, function.response, measured, measured_form)) {
        running.waiting = true;
        return;
    }
    device_.simulator_.send_to_all(device_.make_packet(rule.callback->id, values));
    running.last = std::move(values);
}

Bytes CallbackSchedule::get_values(const Rule &rule, const Bytes &arguments) const {
    if (auto source = device_.sources_.find(rule.callback->name); source != device_.sources_.end()) {
        Payload payload = json_to_payload(source->second(nullptr), rule.callback->payload);
        return {payload.bytes.begin(), payload.bytes.begin() + payload.size};
    }
    // Missing arguments become 0: the reset flag of a counter must not be set.
    Bytes request = arguments;
    request.resize(size_t(payload_size(rule.getter->request)));
    Bytes values = device_.get_answer(*rule.getter, request);
    values.insert(values.begin(), arguments.begin(), arguments.end());
    return values;
}
