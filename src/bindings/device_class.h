#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Descriptions of the device kinds, shared by the generated classes, the simulated daemon and the tests.

enum ResponseExpected : uint8_t {
    RESPONSE_EXPECTED_INVALID_FUNCTION_ID = 0,
    RESPONSE_EXPECTED_ALWAYS_TRUE = 1, // the answer carries data
    RESPONSE_EXPECTED_TRUE = 2,
    RESPONSE_EXPECTED_FALSE = 3,
};

struct FunctionInfo {
    int id;
    std::string_view name, request, response; // request and response are payload forms, see payload.h
    ResponseExpected response_expected;
};

// All kinds have this function.
inline constexpr FunctionInfo GET_IDENTITY{
    255, "get_identity", "",
    "uid:8s connected_uid:8s position:c hardware_version:3B firmware_version:3B device_identifier:H",
    RESPONSE_EXPECTED_ALWAYS_TRUE};

struct CallbackInfo {
    int id;
    std::string_view name, payload;
};

// A callback whose data arrives in chunks. Its ID is the negated ID of the callback that carries them.
struct HighLevelCallbackInfo {
    int id;
    std::string_view name, roles; // roles of the fields of a chunk: length, offset, data or pass
    int fixed_length;             // 0 if the chunks contain the length
    bool single_chunk;
};

struct DeviceClass {
    std::string_view class_name; // "QuorbletColorV2"
    int identifier;              // negative for the generic classes, which work with any device
    std::string_view display_name, url_part;
    std::array<int, 3> api_version;
    std::span<const FunctionInfo> functions;        // the kind's own
    std::span<const FunctionInfo> common_functions; // shared by its family
    std::span<const CallbackInfo> callbacks;
    std::span<const HighLevelCallbackInfo> high_level_callbacks;

    const FunctionInfo *find_function(int id) const;
    const FunctionInfo *find_function(std::string_view name) const;
    const CallbackInfo *find_callback(int id) const;
    const HighLevelCallbackInfo *find_high_level_callback(int id) const;
};

// All device kinds including the generic ones, sorted by class name.
std::span<const DeviceClass *const> device_classes();

// Returns null for an unknown identifier.
const DeviceClass *find_device_class(int identifier);

// Returns "Unknown Device [<identifier>]" for an unknown identifier.
std::string get_device_display_name(int device_identifier);
