#include "simulator/device_rules.h"

#include "bindings/payload.h"

#include <map>
#include <mutex>

namespace {

// Functions of a main board for its module ports. All main boards have them, but their tables don't list them.
constexpr FunctionInfo PORT_FUNCTIONS[] = {
    {248, "write_quorblet_uid", "port:c uid:I", "", RESPONSE_EXPECTED_ALWAYS_TRUE},
    {249, "read_quorblet_uid", "port:c", "I", RESPONSE_EXPECTED_ALWAYS_TRUE},
    {250, "get_adc_calibration", "", "offset:h gain:h", RESPONSE_EXPECTED_ALWAYS_TRUE},
    {251, "adc_calibrate", "port:c", "", RESPONSE_EXPECTED_ALWAYS_TRUE},
};

bool remove_prefix(std::string &text, std::string_view prefix) {
    if (!text.starts_with(prefix))
        return false;
    text.erase(0, prefix.size());
    return true;
}

bool remove_suffix(std::string &text, std::string_view suffix) {
    if (!text.ends_with(suffix))
        return false;
    text.resize(text.size() - suffix.size());
    return true;
}

std::string join(std::string_view first, std::string_view second) {
    return std::string(first) + (first.empty() || second.empty() ? "" : " ") + std::string(second);
}

bool has_field(std::string_view form, std::string_view name) {
    while (!form.empty()) {
        if (take_field(form).name == name)
            return true;
    }
    return false;
}

bool has_fields(std::string_view form, std::string_view wanted) {
    while (!wanted.empty()) {
        if (!has_field(form, take_field(wanted).name))
            return false;
    }
    return true;
}

} // namespace

std::string form_types(std::string_view form) {
    std::string types;
    while (!form.empty()) {
        PayloadField field = take_field(form);
        types += (types.empty() ? "" : " ") + (field.count ? std::to_string(field.count) : "") +
                 char(std::tolower(field.type));
    }
    return types;
}

const DeviceRules &DeviceRules::of(const DeviceClass &device_class) {
    static std::map<const DeviceClass *, DeviceRules> all;
    static std::mutex mutex;
    std::lock_guard lock(mutex);
    auto found = all.find(&device_class);
    if (found == all.end())
        found = all.emplace(&device_class, DeviceRules(device_class)).first;
    return found->second;
}

DeviceRules::DeviceRules(const DeviceClass &device_class) {
    for (const FunctionInfo &function : device_class.common_functions)
        functions_[size_t(function.id)] = &function;
    for (const FunctionInfo &function : device_class.functions)
        functions_[size_t(function.id)] = &function;
    if (find_function("write_quorblet_plugin")) {
        for (const FunctionInfo &function : PORT_FUNCTIONS)
            functions_[size_t(function.id)] = &function;
    }

    for (const FunctionInfo *function : functions_) {
        if (function && function->response.empty())
            setters_[size_t(function->id)] = make_setter(*function);
    }
    for (const CallbackInfo &callback : device_class.callbacks) {
        if (auto rule = make_periodic_callback(callback))
            periodic_callbacks_.push_back(*rule);
    }
}

const FunctionInfo *DeviceRules::find_function(std::string_view name) const {
    for (const FunctionInfo *function : functions_) {
        if (function && function->name == name)
            return function;
    }
    return nullptr;
}

const FunctionInfo *DeviceRules::find_any(std::initializer_list<std::string> names) const {
    for (const std::string &name : names) {
        if (const FunctionInfo *function = find_function(name))
            return function;
    }
    return nullptr;
}

DeviceRules::Setter DeviceRules::make_setter(const FunctionInfo &function) const {
    if (function.request.find("_chunk_offset:") != std::string_view::npos)
        return {}; // one chunk of a stream

    Setter setter;
    std::string name(function.name);
    if (remove_prefix(name, "set_")) {
        // "set_enable" goes with "get_enabled".
        setter.getter = find_any({"get_" + name, "is_" + name, "get_" + name + "d"});
    } else if (remove_prefix(name, "write_")) {
        setter.getter = find_any({"read_" + name});
    } else if (name == "enable" || name == "disable") {
        setter = {find_any({"is_enabled"}), name == "enable"};
    } else if (bool enable = remove_prefix(name, "enable_"); enable || remove_prefix(name, "disable_")) {
        setter = {find_any({"is_" + name + "_enabled"}), enable};
    } else if (bool on = remove_suffix(name, "_on"); on || remove_suffix(name, "_off")) {
        setter = {find_any({"is_" + name + "_on", "are_" + name + "_on"}), on};
    }
    if (!setter.getter)
        return {};

    const FunctionInfo &getter = *setter.getter;
    if (setter.state)
        return form_types(function.request) == form_types(getter.request) ? setter : Setter();
    setter.exact = form_types(function.request) == form_types(join(getter.request, getter.response));
    // Otherwise the getter may return additional fields, such as the remaining time.
    bool fits = setter.exact || (has_fields(function.request, getter.request) && !has_field(getter.response, "") &&
                                 has_fields(join(getter.request, getter.response), function.request));
    return fits ? setter : Setter();
}

std::optional<DeviceRules::PeriodicCallback> DeviceRules::make_periodic_callback(const CallbackInfo &callback) const {
    std::string name;
    for (char letter : callback.name)
        name += char(std::tolower(letter));
    remove_prefix(name, "callback_");

    PeriodicCallback rule{&callback};
    std::string value = name;
    if (remove_suffix(value, "_reached"))
        rule.threshold = find_any({"get_" + value + "_callback_threshold"});
    if (rule.threshold) {
        rule.debounce = find_function("get_debounce_period");
    } else {
        value = name;
        remove_suffix(value, "_low_level");
        rule.configuration = find_any({"get_" + value + "_callback_configuration", "get_" + value + "_callback_period",
                                       "get_" + value + "_period"});
        if (!rule.configuration ||
            (rule.configuration->response != "I" && !has_field(rule.configuration->response, "period")))
            return {};
    }

    rule.getter = find_any({"get_" + value, "get_" + value + "_value", "is_" + value});
    if (rule.getter) {
        std::string types = form_types(callback.payload);
        bool whole = types == form_types(join(rule.getter->request, rule.getter->response));
        // The getter of a counter takes a reset flag.
        bool counter = form_types(rule.getter->request) == "!" && types == form_types(rule.getter->response);
        if (!whole && !counter)
            rule.getter = nullptr;
    }
    return rule;
}
