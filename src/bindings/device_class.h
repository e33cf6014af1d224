#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// What is known of a device kind, as data: the generated classes, the simulated daemon and tests read the same tables.

enum ResponseExpected : uint8_t {
    RESPONSE_EXPECTED_INVALID_FUNCTION_ID = 0,
    RESPONSE_EXPECTED_ALWAYS_TRUE = 1, // the answer carries data
    RESPONSE_EXPECTED_TRUE = 2,
    RESPONSE_EXPECTED_FALSE = 3,
};

struct FunctionInfo {
    int id;
    std::string_view name, request, response; // the last two are payload forms
    ResponseExpected response_expected;
};

struct CallbackInfo {
    int id;
    std::string_view name, payload;
};

// A callback whose data arrives in chunks. Its id is the negative of the callback that carries them.
struct HighLevelCallbackInfo {
    int id;
    std::string_view name, roles; // one role for each field of the chunk: length, offset, data or pass
    int fixed_length;             // 0 when the chunk tells the length
    bool single_chunk;
};

struct DeviceClass {
    std::string_view class_name; // "QuorbletColorV2"
    int identifier;              // negative for the generic classes, which talk to any device
    std::string_view display_name, url_part;
    std::array<int, 3> api_version;
    std::span<const FunctionInfo> functions;        // the kind's own
    std::span<const FunctionInfo> common_functions; // those of its family
    std::span<const CallbackInfo> callbacks;
    std::span<const HighLevelCallbackInfo> high_level_callbacks;

    const FunctionInfo *find_function(int id) const;
    const FunctionInfo *find_function(std::string_view name) const;
    const CallbackInfo *find_callback(int id) const;
    const HighLevelCallbackInfo *find_high_level_callback(int id) const;
};

// Every kind, the generic ones included, by class name.
std::span<const DeviceClass *const> device_classes();

// Nothing for an identifier that no kind has.
const DeviceClass *find_device_class(int identifier);

// "Unknown Device [{0}]" for an identifier that no kind has.
std::string get_device_display_name(int device_identifier);
