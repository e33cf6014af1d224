#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

// A file in devices/ describes a device kind, a file in device_families/ what the kinds of a family have in common:
// - class: "QuorbletVoltage". Its first word and url_part form the name of the generated files, "quorblet_voltage".
// - identifier, display_name, url_part, api_version: only for device kinds. url_part also names the folder of the tab
//   and the file in simulator/devices/.
// - family: the base class, "Device" or one from device_families/. description: the comment above the class.
// - functions: {"id": 1, "name": "get_voltage", "request": "channel:B", "response": "H"}. Functions without a response
//   are acknowledged if they have "response_expected": true.
// - callbacks: {"id": 13, "name": "CALLBACK_VOLTAGE", "payload": "H"}, with "second_name" for an alias.
// - high_level_functions: {"name": "write", "kind": "write", "stream": "Message"} transfers data of any length through
//   write_low_level. description.cpp lists the kinds, "length" is only for a "fixed read", and "stream" names the data
//   in error messages.
// - high_level_callbacks: {"name": "CALLBACK_READ", "roles": "length offset data"} is assembled from
//   CALLBACK_READ_LOW_LEVEL, whose fields have these roles. Other fields have the role "pass". "length" is for data of
//   a fixed length.
// - constants: {"RATE": {"1HZ": 0}} becomes RATE_1HZ.
//
// Requests, responses and payloads have one token per field, "name:type" or just the type: b B h H i I q Q for integers
// of 8 to 64 bits (capitals are unsigned), f float, ! bool, c character, 3H an array, 20s a text.
//
// The simulated device finds related functions by their names, so follow these rules:
// - set_x changes the answer of get_x or is_x, and write_x that of read_x. enable_x and disable_x belong to
//   is_x_enabled, x_on and x_off to is_x_on.
// - CALLBACK_X carries the values of get_x, and is sent according to get_x_callback_configuration or
//   get_x_callback_period. CALLBACK_X_REACHED is sent according to get_x_callback_threshold and get_debounce_period.
// - A field has the same name and type in the setter and in the getter.
// Exceptions need a line in the file in simulator/devices/.

// A value of a request, response or callback, as declared in the generated code.
struct Field {
    static constexpr int ANY_COUNT = -1;

    std::string name, element; // the element's C++ type
    int count = 0;             // size of an array, ANY_COUNT for a vector, 0 for a single value

    std::string type() const;
    std::string parameter() const;
};

struct Function {
    int id;
    std::string name, request, response, response_expected;
    std::vector<Field> arguments, results;
};

struct CallbackFunction {
    int id;
    std::string name, second_name, payload;
    std::vector<Field> values;
};

// Transfers data of any length through its low-level function.
struct HighLevelFunction {
    std::string name, kind, stream;
    int length; // only for a fixed read
    Function low_level;
};

struct HighLevelCallback {
    int id;
    std::string name, roles;
    int length;
    std::vector<Field> values;
};

// The content of a file that describes a device kind, or the functions that the kinds of a family have in common.
struct Description {
    std::string file_name;
    std::string class_name, family, summary;
    int identifier = 0; // 0 for a family
    std::string display_name, url_part, api_version;
    std::vector<Function> functions;
    std::vector<CallbackFunction> callbacks;
    std::vector<HighLevelFunction> high_level_functions;
    std::vector<HighLevelCallback> high_level_callbacks;
    std::vector<std::vector<std::pair<std::string, std::string>>> constants; // groups of declarations and values

    bool is_family() const { return identifier == 0; }
};

Description read_description(const std::string &path);

std::string quoted(const std::string &text);
std::string upper_case(std::string text);
