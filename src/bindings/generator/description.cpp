#include "bindings/generator/description.h"

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <map>
#include <stdexcept>

#include <nlohmann/json.hpp>

using Json = nlohmann::ordered_json;

std::string Field::type() const {
    if (count == 0)
        return element;
    if (count == ANY_COUNT)
        return "std::vector<" + element + ">";
    return "std::array<" + element + ", " + std::to_string(count) + ">";
}

std::string Field::parameter() const {
    if (count != 0 || element == "std::string")
        return "const " + type() + " &" + name;
    bool is_number = element != "bool" && element != "float";
    return (is_number ? "Checked<" + element + ">" : element) + ' ' + name;
}

std::string quoted(const std::string &text) {
    return '"' + text + '"';
}

std::string upper_case(std::string text) {
    std::transform(text.begin(), text.end(), text.begin(), [](unsigned char c) { return char(std::toupper(c)); });
    return text;
}

static std::vector<Field> parse_form(const std::string &form) {
    static const std::map<char, std::string> TYPES = {
        {'b', "int8_t"},  {'B', "uint8_t"},  {'h', "int16_t"}, {'H', "uint16_t"},
        {'i', "int32_t"}, {'I', "uint32_t"}, {'q', "int64_t"}, {'Q', "uint64_t"},
        {'f', "float"},   {'!', "bool"},     {'c', "char"},    {'s', "std::string"},
    };
    std::vector<Field> fields;
    std::istringstream tokens(form);
    for (std::string token; tokens >> token;) {
        Field field;
        if (size_t colon = token.find(':'); colon != token.npos) {
            field.name = token.substr(0, colon);
            token.erase(0, colon + 1);
        }
        auto type = TYPES.find(token.back());
        if (type == TYPES.end())
            throw std::runtime_error("Unknown type in payload form \"" + form + '"');
        field.element = type->second;
        if (token.size() > 1 && token.back() != 's')
            field.count = std::stoi(token);
        fields.push_back(field);
    }
    return fields;
}

// Throws on unknown keys, which are probably misspelled.
static void check_keys(const Json &json, std::initializer_list<std::string_view> keys) {
    for (const auto &[key, value] : json.items()) {
        if (std::find(keys.begin(), keys.end(), key) == keys.end())
            throw std::runtime_error("Unknown key \"" + key + "\" in " + json.value("name", "the description"));
    }
}

static Function read_function(const Json &json) {
    check_keys(json, {"id", "name", "request", "response", "response_expected"});
    Function function{
        json.at("id"), json.at("name"), json.value("request", ""), json.value("response", ""), {}, {}, {}};
    if (!function.response.empty())
        function.response_expected = "RESPONSE_EXPECTED_ALWAYS_TRUE";
    else if (json.value("response_expected", false))
        function.response_expected = "RESPONSE_EXPECTED_TRUE";
    else
        function.response_expected = "RESPONSE_EXPECTED_FALSE";
    function.arguments = parse_form(function.request);
    function.results = parse_form(function.response);
    return function;
}

static std::string read_constant(const std::string &name, const Json &value) {
    if (value.is_boolean())
        return "bool " + name;
    if (value.is_string())
        return "char " + name;
    return (value.get<int64_t>() > INT32_MAX ? "uint32_t " : "int ") + name;
}

static std::string constant_value(const Json &value) {
    return value.is_string() ? '\'' + value.get<std::string>() + '\'' : value.dump();
}

template <class T> static const T &find_named(const std::vector<T> &items, const std::string &name) {
    auto found = std::find_if(items.begin(), items.end(), [&](const T &item) { return item.name == name; });
    if (found == items.end())
        throw std::runtime_error(name + " is missing");
    return *found;
}

// Returns the values for the handler: the fields of a chunk without length and offset, but with the data of all chunks.
static std::vector<Field> assembled_values(const std::vector<Field> &chunk, const std::string &roles) {
    std::vector<Field> values;
    std::istringstream words(roles);
    for (Field field : chunk) {
        std::string role;
        words >> role;
        if (role == "data")
            values.push_back({field.name, "std::optional<std::vector<" + field.element + ">>"});
        else if (role == "pass")
            values.push_back(field);
    }
    return values;
}

Description read_description(const std::string &path) try {
    static constexpr std::string_view KINDS[] = {"read",  "fixed read",   "single read",
                                                 "write", "single write", "write with written count"};
    const Json json = Json::parse(std::ifstream(path));
    check_keys(json, {"class", "identifier", "display_name", "description", "url_part", "api_version", "family",
                      "functions", "callbacks", "high_level_functions", "high_level_callbacks", "constants"});
    Description description;
    description.file_name = std::filesystem::path(path).filename();
    description.class_name = json.at("class");
    description.family = json.at("family");
    description.summary = json.at("description");
    description.identifier = json.value("identifier", 0);
    if (!description.is_family()) {
        description.display_name = json.at("display_name");
        description.url_part = json.at("url_part");
        for (int number : json.at("api_version"))
            description.api_version += (description.api_version.empty() ? "" : ", ") + std::to_string(number);
    }

    for (const Json &function : json.at("functions"))
        description.functions.push_back(read_function(function));
    for (const Json &callback : json.value("callbacks", Json::array())) {
        check_keys(callback, {"id", "name", "second_name", "payload"});
        std::string payload = callback.at("payload");
        description.callbacks.push_back(
            {callback.at("id"), callback.at("name"), callback.value("second_name", ""), payload, parse_form(payload)});
    }
    for (const Json &function : json.value("high_level_functions", Json::array())) {
        check_keys(function, {"name", "kind", "stream", "length"});
        std::string name = function.at("name"), kind = function.at("kind");
        if (std::find(std::begin(KINDS), std::end(KINDS), kind) == std::end(KINDS))
            throw std::runtime_error("Unknown kind \"" + kind + "\" in " + name);
        description.high_level_functions.push_back({name, kind, function.value("stream", ""),
                                                    function.value("length", 0),
                                                    find_named(description.functions, name + "_low_level")});
    }
    for (const Json &callback : json.value("high_level_callbacks", Json::array())) {
        check_keys(callback, {"name", "roles", "length"});
        std::string name = callback.at("name"), roles = callback.at("roles");
        const CallbackFunction &low_level = find_named(description.callbacks, name + "_LOW_LEVEL");
        description.high_level_callbacks.push_back(
            {-low_level.id, name, roles, callback.value("length", 0), assembled_values(low_level.values, roles)});
    }
    const Json constant_groups = json.value("constants", Json::object());
    for (const auto &[group, members] : constant_groups.items()) {
        auto &constants = description.constants.emplace_back();
        for (const auto &[member, value] : members.items())
            constants.push_back({read_constant(group + '_' + member, value), constant_value(value)});
    }
    return description;
} catch (const std::exception &exception) {
    throw std::runtime_error(path + ": " + exception.what());
}
