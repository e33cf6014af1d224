#pragma once

#include "bindings/payload.h"

#include <nlohmann/json.hpp>

using nlohmann::json;

// Payloads as JSON, by their form: a single field is a bare value, several are an object when they have names and an
// array otherwise. Characters and strings are texts of raw bytes, which need not be UTF-8.
json payload_to_json(std::span<const uint8_t> payload, std::string_view form);

// The values of the fields in order.
std::vector<json> payload_to_list(std::span<const uint8_t> payload, std::string_view form);

// Several fields may come as an object or as an array, and lists and texts may be shorter than their field. Throws on a
// value that does not fit.
Payload json_to_payload(const json &value, std::string_view form);
