#pragma once

#include "bindings/payload.h"

#include <nlohmann/json.hpp>

using nlohmann::json;

// Converts a payload to JSON: a single field to a bare value, several to an object if they have names, or else to an
// array. Characters and strings become JSON strings of raw bytes, which need not be valid UTF-8.
json payload_to_json(std::span<const uint8_t> payload, std::string_view form);

// Returns the values of the fields in order.
std::vector<json> payload_to_list(std::span<const uint8_t> payload, std::string_view form);

// Converts JSON to a payload. Several fields may be given as an object or an array; lists and strings may be shorter
// than their field. Throws if a value doesn't fit.
Payload json_to_payload(const json &value, std::string_view form);
