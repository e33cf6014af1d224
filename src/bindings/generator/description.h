#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

// A file in devices/ describes a device kind, one in device_families/ what the kinds of a family have in common:
// - class: "QuorbletVoltage". Its first word and url_part make the name of the module, "quorblet_voltage".
// - identifier, display_name, url_part, api_version: only of a kind. Its tab's folder and its stand-in in simulator/
//   are named by the url_part.
// - family: the base class, "Device" or one of device_families/. description: the comment above the class.
// - functions: {"id": 1, "name": "get_voltage", "request": "channel:B", "response": "H"}. One without an answer is
//   acknowledged if it has "response_expected": true.
// - callbacks: {"id": 13, "name": "CALLBACK_VOLTAGE", "payload": "H"}, with "second_name" for an alias.
// - high_level_functions: {"name": "write", "kind": "write", "stream": "Message"} moves data of any length by
//   write_low_level. The kinds stand in description.cpp, "length" is that of a "fixed read", and "stream" is the word
//   for the data in error messages.
// - high_level_callbacks: {"name": "CALLBACK_READ", "roles": "length offset data"} is put together from
//   CALLBACK_READ_LOW_LEVEL, whose fields have these roles; "pass" is for others. "length" is a fixed one.
// - constants: {"RATE": {"1HZ": 0}} becomes RATE_1HZ.
//
// Requests, answers and payloads have a token for each field, "name:type" or the type alone: b B h H i I q Q for
// integers of 8 to 64 bits (capitals have no sign), f float, ! bool, c character, 3H an array, 20s a text.
//
// The simulated device tells from the names what belongs together, so keep to them:
// - set_x changes what get_x or is_x answers, and write_x what read_x does. enable_x and disable_x go with
//   is_x_enabled, x_on and x_off with is_x_on.
// - CALLBACK_X carries the values of get_x, as get_x_callback_configuration or get_x_callback_period says;
//   CALLBACK_X_REACHED follows get_x_callback_threshold and get_debounce_period.
// - A field has the same name and type in the setter and in the getter.
// Whatever differs needs a line in the stand-in.

// One value of a request, an answer or a callback, as the generated code declares it.
struct Field {
    static constexpr int ANY_COUNT = -1;

    std::string name, element; // the element's C++ type
    int count = 0;             // of an array, ANY_COUNT for a vector, 0 for a single value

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

// Moves data of any length by calls of its low-level function.
struct HighLevelFunction {
    std::string name, kind, stream;
    int length; // of a fixed read
    Function low_level;
};

struct HighLevelCallback {
    int id;
    std::string name, roles;
    int length;
    std::vector<Field> values;
};

// What a file says about a device kind, or about the functions that a family of kinds has in common.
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
