#include "bindings/generator/class_writer.h"

#include <cctype>
#include <map>
#include <set>
#include <sstream>

using Words = std::map<std::string, std::string>;

// Replaces each name between dollar signs by its word.
static std::string fill(std::string_view text, const Words &words) {
    std::string filled;
    for (size_t begin; (begin = text.find('$')) != text.npos;) {
        size_t end = text.find('$', begin + 1);
        filled += text.substr(0, begin);
        filled += words.at(std::string(text.substr(begin + 1, end - begin - 1)));
        text.remove_prefix(end + 1);
    }
    return filled.append(text);
}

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

// Returns the record in callback.h that has these fields, as most callback settings do. Empty if there is none.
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
    // As templates, the tuples cost compile time only where they are used.
    out << fill(R"(
        bool operator==(const $record$ &) const = default;
        template <int = 0> auto as_tuple() { return std::tie($fields$); }
        template <int = 0> auto as_tuple() const { return std::tie($fields$); }
    };
)",
                {{"record", name}, {"fields", names(fields)}});
}

// The fields of a low-level function that carry the chunks: X_length, X_chunk_offset and X_chunk_data (or X_data, if
// everything fits into one packet).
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

    // Returns the fields as the caller of the high-level function sees them.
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

static std::string write_single_chunk(const HighLevelFunction &function) {
    Stream stream(function.low_level.arguments);
    Words words = {{"stream", stream.name}, {"size", std::to_string(stream.data.count)}, {"title", function.stream}};
    std::vector<Field> passed = function.low_level.arguments;
    for (Field &field : passed) {
        if (field.name == stream.data.name)
            field.name = fill(R"(streaming::pad<$size$>("$title$", $stream$))", words);
        else if (field.name == stream.name + "_length")
            field.name = fill("$stream$.size()", words);
    }
    return "    return " + function.low_level.name + "(" + names(passed) + ");\n";
}

static std::string write_chunks(const HighLevelFunction &function) {
    Stream stream(function.low_level.arguments);
    return fill(R"(    return streaming::$write$<$size$>(
        "$title$", $stream$, [this] { return lock_stream(); },
        [&](int $stream$_length, int $stream$_chunk_offset, const auto &$stream$_chunk_data) {
            return $low_level$($arguments$);
        });
)",
                {{"write", function.kind == "write" ? "write" : "write_counted"},
                 {"size", std::to_string(stream.data.count)},
                 {"title", function.stream},
                 {"stream", stream.name},
                 {"low_level", function.low_level.name},
                 {"arguments", names(function.low_level.arguments)}});
}

static std::string read_chunks(const HighLevelFunction &function) {
    Stream stream(function.low_level.results);
    Words words = {{"stream", stream.name},
                   {"title", function.stream},
                   {"low_level", function.low_level.name},
                   {"arguments", names(function.low_level.arguments)},
                   {"record", record_name(function.low_level.name)}};
    words["read"] = function.kind == "fixed read" ? "read_fixed" : "read";
    words["length"] =
        function.kind == "fixed read" ? std::to_string(function.length) : fill("chunk.$stream$_length", words);

    std::string body = fill(function.kind == "single read" ? R"(    auto chunk = $low_level$($arguments$);
    auto $stream$ = streaming::cut(chunk.$stream$_data, chunk.$stream$_length);
)"
                                                           : R"(    $record$ chunk;
    auto $stream$ = streaming::$read$("$title$", lock_stream(), [&] {
        chunk = $low_level$($arguments$);
        return streaming::Chunk($length$, chunk.$stream$_chunk_offset, chunk.$stream$_chunk_data);
    });
)",
                            words);
    std::vector<Field> results = stream.whole(function.low_level.results);
    if (results.size() == 1)
        return body + "    return " + stream.name + ";\n";
    for (Field &field : results)
        field.name = field.name == stream.name ? "std::move(" + field.name + ")" : "chunk." + field.name;
    return body + "    return {" + names(results) + "};\n";
}

static std::string high_level_body(const HighLevelFunction &function) {
    if (function.kind == "single write")
        return write_single_chunk(function);
    return is_write(function) ? write_chunks(function) : read_chunks(function);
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

// Returns "main_board_device" for "MainBoardDevice".
static std::string snake_case(const std::string &class_name) {
    std::string name;
    for (char letter : class_name) {
        if (std::isupper(letter) && !name.empty())
            name += '_';
        name += char(std::tolower(letter));
    }
    return name;
}

std::string write_header(const Description &description) {
    const std::string &name = description.class_name;
    std::ostringstream out;
    out << fill(R"(// Generated from $file$.
#pragma once

#include "bindings/$base$.h"

// $summary$
class $class$ : public $family$ {
public:
)",
                {{"file", description.file_name},
                 {"base", snake_case(description.family)},
                 {"summary", description.summary},
                 {"class", name},
                 {"family", description.family}});
    if (!description.is_family())
        out << fill(R"(    static constexpr int DEVICE_IDENTIFIER = $identifier$;
    static constexpr const char *DEVICE_DISPLAY_NAME = "$display_name$";
    static constexpr const char *DEVICE_URL_PART = "$url_part$";
)",
                    {{"identifier", std::to_string(description.identifier)},
                     {"display_name", description.display_name},
                     {"url_part", description.url_part}});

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
        out << fill(R"(
$class$::$class$(const std::string &uid, IPConnection &connection) :
    $family$(uid, connection, *find_device_class(DEVICE_IDENTIFIER)) {}
)",
                    {{"class", name}, {"family", description.family}});
    for (const Function &function : description.functions) {
        std::string result = result_type(function.name, function.results);
        std::string arguments = names(function.arguments);
        write_definition(out, name, function.name, function.results, function.arguments,
                         "    return request<" + result + ">(FUNCTION_" + upper_case(function.name) +
                             (arguments.empty() ? "" : ", " + arguments) + ");\n");
    }
    for (const HighLevelFunction &function : description.high_level_functions)
        write_definition(out, name, function.name, high_level_results(function), high_level_arguments(function),
                         high_level_body(function));
    return out.str();
}
