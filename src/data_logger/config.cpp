#include "data_logger/config.h"

#include <cerrno>
#include <fstream>
#include <iterator>
#include <system_error>

#include "bindings/error.h"
#include "bindings/uid.h"
#include "core/file_writing.h"
#include "core/utf8.h"
#include "data_logger/config_validator.h"
#include "data_logger/event_logger.h"

using nlohmann::json;

static json read_file(const std::string &file_name) {
    std::ifstream file(file_name, std::ios::binary);
    if (!file)
        throw std::system_error(errno, std::generic_category(), "Could not open " + file_name);
    const std::string bytes{std::istreambuf_iterator(file), {}}; // throws if it can't be read
    // Copying and writing a tree is recursive, so deep nesting could overflow the stack.
    constexpr int DEPTH_LIMIT = 100;
    const auto check_depth = [](int depth, json::parse_event_t, const json &) {
        if (depth > DEPTH_LIMIT)
            throw std::runtime_error("Objects and arrays are nested too deeply");
        return true;
    };
    return json::parse(decode_text(QByteArray::fromStdString(bytes)).toStdString(), check_depth);
}

// Omits the text that the parser has read last, since it may contain the secret.
static std::string describe(const std::exception &exception) {
    std::string text = exception.what();
    return text.substr(0, text.find("; last read: "));
}

std::optional<json> load_and_validate_config(const std::string &file_name) {
    EventLogger::info("Loading config from file: " + file_name);
    json config;
    try {
        config = read_file(file_name);
    } catch (const std::exception &exception) {
        EventLogger::critical("Could not parse config file as JSON: " + describe(exception));
        return std::nullopt;
    }
    if (!ConfigValidator(config).validate())
        return std::nullopt;
    EventLogger::info("Config successfully loaded from: " + file_name);
    return config;
}

bool save_config(const json &config, const std::string &file_name) {
    EventLogger::info("Saving config to file: " + file_name);
    try {
        auto error = replace_file(QString::fromStdString(file_name), QByteArray::fromStdString(config.dump(2)), {},
                                  QFileDevice::ReadOwner | QFileDevice::WriteOwner);
        if (error)
            throw std::runtime_error(error->toStdString());
    } catch (const std::exception &exception) {
        EventLogger::critical(std::string("Could not write config file as JSON: ") + exception.what());
        return false;
    }
    EventLogger::info("Config successfully saved to: " + file_name);
    return true;
}

json create_device_entry(const KindSpec &kind, const std::string &uid) {
    json values = json::object(), options = json::object();
    for (const ValueSpec &value : kind.values) {
        values[value.name]["interval"] = 0;
        for (const Subvalue &subvalue : value.subvalues)
            values[value.name]["subvalues"][subvalue.name] = true;
    }
    for (const OptionSpec &option : kind.options)
        options[option.name]["value"] = std::visit([](const auto &type) { return json(type.preset); }, option.type);
    return {{"host", "default"}, {"name", kind.name}, {"uid", uid}, {"values", values}, {"options", options}};
}

UidState check_uid(const std::string &uid) {
    if (uid.empty())
        return UidState::EMPTY;
    if (uid.find_first_not_of(BASE58) != std::string::npos)
        return UidState::INVALID;
    try {
        uint64_t number = base58decode(uid);
        return number >= 1 && number <= UINT32_MAX ? UidState::GOOD : UidState::OUT_OF_RANGE;
    } catch (const Error &) { // doesn't fit into 64 bits
        return UidState::OUT_OF_RANGE;
    }
}
