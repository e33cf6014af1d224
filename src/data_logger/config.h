#pragma once

#include <optional>
#include <string>

#include <nlohmann/json.hpp>

#include "data_logger/device_specs.h"

// A configuration is the JSON tree of its file: hosts, data, debug and devices. Texts and file names are UTF-8.

inline constexpr const char *DEFAULT_STRFTIME_PATTERN = "%Y%m%d_%H%M%S";

// Returns nothing if the file can't be read or the configuration is invalid. The event log has all errors.
std::optional<nlohmann::json> load_and_validate_config(const std::string &file_name);

// Only the owner can read the file, since it may contain the secret. Returns false on failure, and logs the reason.
bool save_config(const nlohmann::json &config, const std::string &file_name);

// Returns the entry for a newly added device: all intervals are 0 (off), and options have their presets.
nlohmann::json create_device_entry(const KindSpec &kind, const std::string &uid);

// Validity of the UID in an entry. Entries with an empty UID are kept in the file, but not logged.
enum class UidState { EMPTY, INVALID, OUT_OF_RANGE, GOOD };
UidState check_uid(const std::string &uid);
