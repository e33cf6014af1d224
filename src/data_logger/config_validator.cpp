#include "data_logger/config_validator.h"

#include <algorithm>
#include <string>

#include "data_logger/config.h"
#include "data_logger/event_logger.h"
#include "data_logger/text.h"
#include "data_logger/time_format.h"

using nlohmann::json;

static const json *find(const json &object, const std::string &key) {
    auto found = object.is_object() ? object.find(key) : object.end();
    return found == object.end() ? nullptr : &*found;
}

static const std::string &text(const json &value) {
    return value.get_ref<const std::string &>();
}

static size_t count_characters(const std::string &utf8) {
    return size_t(std::ranges::count_if(utf8, [](char byte) { return (byte & 0xC0) != 0x80; }));
}

static bool is_one_of(const json &value, std::initializer_list<std::string_view> allowed) {
    return std::ranges::find(allowed, text(value)) != allowed.end();
}

// Compares them as floating-point numbers, because a large integer could wrap around.
static bool is_between(const json &value, double minimum, double maximum) {
    return value.get<double>() >= minimum && value.get<double>() <= maximum;
}

template <class... Names> void ConfigValidator::report_error(const char *text, const Names &...names) {
    ++error_count_;
    EventLogger::critical(fill_in(text, {names...}));
}

template <class... Names>
const json *ConfigValidator::check(const json &object, const char *key, TypeTest has_type, const char *missing,
                                   const char *wrong_type, const Names &...names) {
    const json *member = find(object, key);
    if (!member)
        report_error(missing, names...);
    else if (!(member->*has_type)())
        report_error(wrong_type, names...);
    else
        return member;
    return nullptr;
}

bool ConfigValidator::validate() {
    EventLogger::info("Validating config file");
    validate_hosts();
    validate_data();
    validate_debug();
    validate_devices();
    if (error_count_ > 0)
        EventLogger::critical(fill_in("Validation found {0} errors", {std::to_string(error_count_)}));
    else
        EventLogger::info("Validation successful");
    return error_count_ == 0;
}

void ConfigValidator::validate_hosts() {
    if (!check(config_, "hosts", &json::is_object, R"(Config has no "hosts" section)",
               R"("hosts" section is not a dict)"))
        return;
    json &hosts = config_["hosts"];
    if (!hosts.contains("default"))
        report_error("Config has no default host");
    for (auto &[id, host] : hosts.items()) {
        if (!host.is_object()) {
            report_error(R"(Host "{0}" is not a dict)", id);
            continue;
        }
        auto name = check(host, "name", &json::is_string, R"(Host "{0}" has no name)",
                          R"(Name of host "{0}" is not a string)", id);
        if (name && name->get_ref<const std::string &>().empty())
            report_error(R"(Name of host "{0}" is empty)", id);

        auto port = check(host, "port", &json::is_number_integer, R"(Host "{0}" has no port)",
                          R"(Port of host "{0}" is not an int)", id);
        if (port && !is_between(*port, 1, 65535))
            report_error(R"(Port of host "{0}" is out-of-range)", id);

        const json &secret = host.emplace("secret", nullptr).first.value();
        if (!secret.is_null() && !secret.is_string())
            report_error(R"(Secret of host "{0}" is not a string)", id);
        else if (secret.is_string() && count_characters(text(secret)) > 64)
            report_error(R"(Secret of host "{0}" is too long)", id);
    }
}

void ConfigValidator::validate_data() {
    if (!check(config_, "data", &json::is_object, R"(Config has no "data" section)", R"("data" section is not a dict)"))
        return;
    json &data = config_["data"];
    auto format = check(data, "time_format", &json::is_string, R"("data" section has no "time_format" member)",
                        R"("data/time_format" is not a string)");
    if (format && std::ranges::find(TIME_FORMATS, text(*format)) == TIME_FORMATS.end())
        report_error(R"(Invalid "data/time_format" value: {0})", text(*format));
    if (!data.emplace("time_format_strftime", DEFAULT_STRFTIME_PATTERN).first->is_string())
        report_error(R"("data/time_format_strftime" is not a string)");

    auto csv = check(data, "csv", &json::is_object, R"(Config has no "data/csv" section)",
                     R"("data/csv" section is not a dict)");
    if (!csv)
        return;
    check(*csv, "enabled", &json::is_boolean, R"("data/csv" section has no "enabled" member)",
          R"("data/csv/enabled" is not an bool)");
    auto file_name = check(*csv, "file_name", &json::is_string, R"("data/csv" section has no "file_name" member)",
                           R"("data/csv/file_name" is not an string)");
    if (file_name && text(*file_name).empty())
        report_error(R"("data/csv/file_name" is empty)");
}

void ConfigValidator::validate_debug() {
    auto debug = check(config_, "debug", &json::is_object, R"(Config has no "debug" section)",
                       R"("debug" section is not a dict)");
    if (!debug)
        return;
    auto format = check(*debug, "time_format", &json::is_string, R"("debug" section has no "time_format" member)",
                        R"("debug/time_format" is not a string)");
    if (format && !is_one_of(*format, {"de", "us", "iso", "unix"}))
        report_error(R"(Invalid "debug/time_format" value: {0})", text(*format));

    auto log = check(*debug, "log", &json::is_object, R"(Config has no "debug/log" section)",
                     R"("debug/log" section is not a dict)");
    if (!log)
        return;
    check(*log, "enabled", &json::is_boolean, R"("debug/log" section has no "enabled" member)",
          R"("debug/log/enabled" is not an bool)");
    auto file_name = check(*log, "file_name", &json::is_string, R"("debug/log" section has no "file_name" member)",
                           R"("debug/log/file_name" is not an string)");
    if (file_name && text(*file_name).empty())
        report_error(R"("debug/log/file_name" is empty)");
    auto level = check(*log, "level", &json::is_string, R"("debug/log" section has no "level" member)",
                       R"("debug/log/level" is not a string)");
    if (level && !is_one_of(*level, {"debug", "info", "warning", "error", "critical"}))
        report_error(R"(Invalid "debug/log/level" value: {0})", text(*level));
}

void ConfigValidator::validate_devices() {
    auto devices = check(config_, "devices", &json::is_array, R"(Config has no "devices" section)",
                         R"("devices" section is not a list)");
    if (!devices)
        return;
    for (const json &device : *devices) {
        if (device.is_object())
            validate_device(device);
        else
            report_error("Device is not a dict");
    }
}

void ConfigValidator::validate_device(const json &device) {
    auto uid = check(device, "uid", &json::is_string, "Device has no UID", "Device UID is not a string");
    if (!uid)
        return;
    switch (check_uid(text(*uid))) {
    case UidState::INVALID:
        return report_error("Invalid device UID: {0}", text(*uid));
    case UidState::OUT_OF_RANGE:
        return report_error("Device UID is out-of-range: {0}", text(*uid));
    case UidState::EMPTY:
    case UidState::GOOD:
        break;
    }

    auto name = check(device, "name", &json::is_string, R"(Device "{0}" has no name)",
                      R"(Name of device "{0}" is not a string)", text(*uid));
    if (!name)
        return;
    if (text(*name).empty())
        return report_error(R"(Device "{0}" has empty name)", text(*uid));
    auto kind = device_specs().find(text(*name));
    if (kind == device_specs().end())
        return report_error(R"(Device "{0}" has unknwon name: {1})", text(*uid), text(*name));

    validate_host_of_device(device, text(*uid));
    validate_values(device, text(*uid), kind->second);
    if (!kind->second.options.empty())
        validate_options(device, text(*uid), kind->second);
}

void ConfigValidator::validate_host_of_device(const json &device, const std::string &uid) {
    auto host = check(device, "host", &json::is_string, R"(Device "{0}" has no host)",
                      R"(Host of device "{0}" is not a string)", uid);
    if (!host)
        return;
    const json *hosts = find(config_, "hosts");
    if (text(*host).empty())
        report_error(R"(Host of device "{0}" is empty)", uid);
    else if (!hosts || !find(*hosts, text(*host)))
        report_error(R"(Host of device "{0}" is unknown: {1})", uid, text(*host));
}

// Validates the values or the options of a device, which must have an object for each one of its kind.
template <class Spec, class Validate>
void ConfigValidator::validate_members(const json &device, const std::string &uid, const char *key, const char *title,
                                       const std::vector<Spec> &specs, Validate validate) {
    auto members = check(device, key, &json::is_object, R"(Device "{0}" has no {1})",
                         R"("{1}" of device "{0}" is not a dict)", uid, std::string(key));
    if (!members)
        return;
    if (members->empty())
        return report_error(R"("{1}" of device "{0}" is empty)", uid, std::string(key));
    for (const Spec &spec : specs) {
        if (auto member =
                check(*members, spec.name.c_str(), &json::is_object, R"({2} "{0}" of device "{1}" is missing)",
                      R"({2} "{0}" of device "{1}" is not a dict)", spec.name, uid, std::string(title)))
            validate(*member, spec);
    }
}

void ConfigValidator::validate_values(const json &device, const std::string &uid, const KindSpec &kind) {
    validate_members(device, uid, "values", "Value", kind.values, [&](const json &value, const ValueSpec &spec) {
        auto interval =
            check(value, "interval", &json::is_number, R"(Value "{0}" of device "{1}" has no interval)",
                  R"(Interval of value "{0}" of device "{1}" is neiter an int nor a float)", spec.name, uid);
        if (interval && interval->get<double>() < 0)
            report_error(R"(Interval of value "{0}" of device "{1}" is ouf-of-range)", spec.name, uid);
        if (!spec.subvalues.empty())
            validate_subvalues(value, uid, spec);
    });
}

void ConfigValidator::validate_subvalues(const json &value, const std::string &uid, const ValueSpec &spec) {
    auto subvalues = check(value, "subvalues", &json::is_object, R"(Value "{0}" of device "{1}" has no subvalues)",
                           R"(Subvalues of value "{0}" of device "{1}" is not a dict)", spec.name, uid);
    if (!subvalues)
        return;
    for (const Subvalue &subvalue : spec.subvalues)
        check(*subvalues, subvalue.name.c_str(), &json::is_boolean,
              R"(Subvalue "{0}" of value "{1}" of device "{2}" is missing)",
              R"(Subvalue "{0}" of value "{1}" of device "{2}" is not a bool)", subvalue.name, spec.name, uid);
}

void ConfigValidator::validate_options(const json &device, const std::string &uid, const KindSpec &kind) {
    validate_members(device, uid, "options", "Option", kind.options, [&](const json &option, const OptionSpec &spec) {
        if (const json *value = find(option, "value"))
            validate_option(*value, uid, spec);
        else
            report_error(R"(Option "{0}" of device "{1}" has no value)", spec.name, uid);
    });
}

void ConfigValidator::validate_option(const json &value, const std::string &uid, const OptionSpec &spec) {
    bool valid = true;
    if (auto choice = std::get_if<ChoiceOption>(&spec.type)) {
        if (!value.is_string())
            return report_error(R"(Value of option "{0}" of device "{1}" is not a string)", spec.name, uid);
        valid = choice->find(text(value));
    } else if (auto integer = std::get_if<IntOption>(&spec.type)) {
        if (!value.is_number_integer())
            return report_error(R"(Value of option "{0}" of device "{1}" is not an int)", spec.name, uid);
        valid = is_between(value, integer->minimum, integer->maximum);
    } else if (!value.is_boolean()) {
        return report_error(R"(Value of option "{0}" of device "{1}" is not a bool)", spec.name, uid);
    }
    if (!valid)
        report_error(R"(Value of option "{0}" of device "{1}" is invalid: {2})", spec.name, uid,
                     value.is_string() ? text(value) : value.dump());
}
