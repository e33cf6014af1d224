#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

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
