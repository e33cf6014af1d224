#include "class_writer.h"

#include <set>
#include <sstream>

static std::string join(const std::vector<Field> &fields, std::string (*text)(const Field &)) {
    std::string joined;
    for (const Field &field : fields)
        joined += (joined.empty() ? "" : ", ") + text(field);
    return joined;
}

static std::string names(const std::vector<Field> &fields) {
    return join(fields, [](const Field &field) { return field.name; });
}

static std::string types(const std::vector<Field> &fields) {
    return join(fields, [](const Field &field) { return field.type(); });
}

static std::string parameters(const std::vector<Field> &fields) {
    return join(fields, [](const Field &field) { return field.parameter(); });
}

// "get_usb_voltage" returns a USBVoltage.
static std::string record_name(const std::string &function) {
    static const std::set<std::string> ABBREVIATIONS = {
        "adc", "ap",  "co2",  "gpio",  "gui",    "iaq", "id", "led", "ndef", "p2p", "pm",
        "pwm", "rgb", "rgbw", "rs485", "spiqnp", "usb", "uv", "uva", "uvb",  "uvi", "xmc",
    };
    std::string name;
    std::istringstream words(function.starts_with("get_") ? function.substr(4) : function);
    for (std::string word; std::getline(words, word, '_');)
        name += ABBREVIATIONS.contains(word) ? upper_case(word) : upper_case(word.substr(0, 1)) + word.substr(1);
    return name;
}

// The shapes that most callback settings have, declared in callback.h. Empty for any other record.
static std::string shared_record(const std::vector<Field> &fields) {
    std::string form = names(fields);
    if (form == "period, value_has_to_change")
        return "::CallbackPeriod";
    if (fields.back().name != "max" || fields.back().count != 0)
        return "";
    if (form == "option, min, max")
        return "::CallbackThreshold<" + fields.back().type() + ">";
    if (form == "period, value_has_to_change, option, min, max")
        return "::CallbackConfiguration<" + fields.back().type() + ">";
    return "";
}

static std::string result_type(const std::string &function, const std::vector<Field> &results) {
    if (results.empty())
        return "void";
    return results.size() == 1 ? results[0].type() : record_name(function);
}

static void write_record(std::ostream &out, const std::string &function, const std::vector<Field> &fields) {
    if (fields.size() < 2)
        return;
    std::string name = record_name(function);
    if (std::string shared = shared_record(fields); !shared.empty()) {
        out << "\n    using " << name << " = " << shared << ";\n";
        return;
    }
    out << "\n    struct " << name << " {\n";
    for (const Field &field : fields)
        out << "        " << field.type() << ' ' << field.name << ";\n";
    out << "\n        bool operator==(const " << name << " &) const = default;\n"
        << "        auto as_tuple() { return std::tie(" << names(fields) << "); }\n"
        << "        auto as_tuple() const { return std::tie(" << names(fields) << "); }\n"
        << "    };\n";
}

// The fields of a low-level function that carry the chunks: X_length, X_chunk_offset and X_chunk_data (or X_data, when
// all fits into one packet).
struct Stream {
    std::string name;
    Field data;

    explicit Stream(const std::vector<Field> &fields) {
        for (const Field &field : fields) {
            for (std::string suffix : {"_data", "_chunk_data"}) {
                if (field.count != 0 && field.name.ends_with(suffix)) {
                    data = field;
                    name = field.name.substr(0, field.name.size() - suffix.size());
                }
            }
        }
    }

    // What the caller of the high-level function sees of the fields.
    std::vector<Field> whole(const std::vector<Field> &fields) const {
        std::vector<Field> visible;
        for (const Field &field : fields) {
            if (field.name == data.name)
                visible.push_back({name, data.element, Field::ANY_COUNT});
            else if (field.name != name + "_length" && field.name != name + "_chunk_offset")
                visible.push_back(field);
        }
        return visible;
    }
};

static bool is_write(const HighLevelFunction &function) {
    return function.kind.find("write") != std::string::npos;
}

static std::vector<Field> high_level_arguments(const HighLevelFunction &function) {
    const std::vector<Field> &arguments = function.low_level.arguments;
    return is_write(function) ? Stream(arguments).whole(arguments) : arguments;
}

static std::vector<Field> high_level_results(const HighLevelFunction &function) {
    if (function.kind == "write with written count")
        return {{"", "uint32_t"}};
    const std::vector<Field> &results = function.low_level.results;
    return is_write(function) ? results : Stream(results).whole(results);
}

static std::string write_body(const HighLevelFunction &function) {
    const std::vector<Field> &arguments = function.low_level.arguments;
    Stream stream(arguments);
    std::string size = std::to_string(stream.data.count);
    if (function.kind == "single write") {
        std::string passed;
        for (const Field &field : arguments) {
            passed += passed.empty() ? "" : ", ";
            if (field.name == stream.data.name)
                passed += "streaming::pad<" + size + ">(" + quoted(function.stream) + ", " + stream.name + ")";
            else if (field.name == stream.name + "_length")
                passed += "uint8_t(" + stream.name + ".size())";
            else
                passed += field.name;
        }
        return "    return " + function.low_level.name + "(" + passed + ");\n";
    }
    std::string helper = function.kind == "write" ? "write" : "write_counted";
    return "    return streaming::" + helper + "<" + size + ">(\n        " + quoted(function.stream) + ", " +
           stream.name + ", [this] { return lock_stream(); },\n        [&](uint16_t " + stream.name +
           "_length, uint16_t " + stream.name + "_chunk_offset, const auto &" + stream.data.name +
           ") {\n            return " + function.low_level.name + "(" + names(arguments) + ");\n        });\n";
}

static std::string read_body(const HighLevelFunction &function) {
    const std::vector<Field> &results = function.low_level.results;
    Stream stream(results);
    std::string call = function.low_level.name + "(" + names(function.low_level.arguments) + ")";
    std::string chunk = "chunk." + stream.name;
    std::string body, data;
    if (function.kind == "single read") {
        body = "    auto chunk = " + call + ";\n";
        data = "streaming::cut(chunk." + stream.data.name + ", " + chunk + "_length)";
    } else {
        bool fixed = function.kind == "fixed read";
        std::string length = fixed ? std::to_string(function.length) : chunk + "_length";
        body = "    " + record_name(function.low_level.name) + " chunk;\n    auto " + stream.name +
               " = streaming::" + (fixed ? "read_fixed" : "read") + "(" + quoted(function.stream) +
               ", lock_stream(), [&] {\n        chunk = " + call + ";\n        return streaming::Chunk(" + length +
               ", " + chunk + "_chunk_offset, chunk." + stream.data.name + ");\n    });\n";
        data = "std::move(" + stream.name + ")";
    }
    std::vector<Field> visible = stream.whole(results);
    if (visible.size() == 1)
        return body + "    return " + (function.kind == "single read" ? data : stream.name) + ";\n";
    std::string values;
    for (const Field &field : visible)
        values += (values.empty() ? "" : ", ") + (field.name == stream.name ? data : "chunk." + field.name);
    return body + "    return {" + values + "};\n";
}

static void write_callbacks(std::ostream &out, const Description &description) {
    if (!description.callbacks.empty())
        out << '\n';
    for (const CallbackFunction &callback : description.callbacks)
        for (const std::string &name : {callback.name, callback.second_name})
            if (!name.empty())
                out << "    static constexpr Callback<" << types(callback.values) << "> " << name << "{" << callback.id
                    << "};\n";
    for (const HighLevelCallback &callback : description.high_level_callbacks)
        out << "    static constexpr Callback<" << types(callback.values) << "> " << callback.name << "{" << callback.id
            << "};\n";
}

std::string write_header(const Description &description) {
    const std::string &name = description.class_name;
    std::string base = description.family == "Device"              ? "device"
                       : description.family == "CoprocessorDevice" ? "coprocessor_device"
                                                                   : "main_board_device";
    std::ostringstream out;
    out << "// Generated from " << description.file_name << ".\n#pragma once\n\n#include \"bindings/" << base
        << ".h\"\n\nclass " << name << " : public " << description.family << " {\npublic:\n";
    if (!description.is_family())
        out << "    static constexpr int DEVICE_IDENTIFIER = " << description.identifier << ";\n"
            << "    static constexpr const char *DEVICE_DISPLAY_NAME = " << quoted(description.display_name) << ";\n"
            << "    static constexpr const char *DEVICE_URL_PART = " << quoted(description.url_part) << ";\n";

    write_callbacks(out, description);
    out << '\n';
    for (const Function &function : description.functions)
        out << "    static constexpr int FUNCTION_" << upper_case(function.name) << " = " << function.id << ";\n";
    for (const auto &group : description.constants) {
        out << '\n';
        for (const auto &[declaration, value] : group)
            out << "    static constexpr " << declaration << " = " << value << ";\n";
    }
    for (const Function &function : description.functions)
        write_record(out, function.name, function.results);
    for (const HighLevelFunction &function : description.high_level_functions)
        write_record(out, function.name, high_level_results(function));

    if (description.is_family())
        out << "\n    using Device::Device;\n\n";
    else
        out << "\n    " << name << "(const std::string &uid, IPConnection &connection);\n\n";
    for (const Function &function : description.functions)
        out << "    " << result_type(function.name, function.results) << ' ' << function.name << '('
            << parameters(function.arguments) << ") const;\n";
    for (const HighLevelFunction &function : description.high_level_functions)
        out << "    " << result_type(function.name, high_level_results(function)) << ' ' << function.name << '('
            << parameters(high_level_arguments(function)) << ") const;\n";
    out << "};\n";
    return out.str();
}

static void write_definition(std::ostream &out, const std::string &class_name, const std::string &function,
                             const std::vector<Field> &results, const std::vector<Field> &arguments,
                             const std::string &body) {
    out << '\n'
        << (results.size() > 1 ? class_name + "::" : "") << result_type(function, results) << ' ' << class_name
        << "::" << function << '(' << parameters(arguments) << ") const {\n"
        << body << "}\n";
}

std::string write_source(const Description &description, const std::string &header) {
    const std::string &name = description.class_name;
    std::ostringstream out;
    out << "// Generated from " << description.file_name << ".\n#include \"bindings/" << header << "\"\n";
    if (!description.is_family())
        out << '\n'
            << name << "::" << name << "(const std::string &uid, IPConnection &connection) : " << description.family
            << "(uid, connection, *find_device_class(DEVICE_IDENTIFIER)) {}\n";
    for (const Function &function : description.functions) {
        std::string result = result_type(function.name, function.results);
        std::string arguments = names(function.arguments);
        write_definition(out, name, function.name, function.results, function.arguments,
                         "    return request<" + result + ">(FUNCTION_" + upper_case(function.name) +
                             (arguments.empty() ? "" : ", " + arguments) + ");\n");
    }
    for (const HighLevelFunction &function : description.high_level_functions)
        write_definition(out, name, function.name, high_level_results(function), high_level_arguments(function),
                         is_write(function) ? write_body(function) : read_body(function));
    return out.str();
}
