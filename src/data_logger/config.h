#pragma once

#include <optional>
#include <string>

#include <nlohmann/json.hpp>

#include "data_logger/device_specs.h"

// A configuration is the JSON tree that its file holds: hosts, data, debug and devices. Texts and file names are UTF-8.

inline constexpr const char *DEFAULT_STRFTIME_PATTERN = "%Y%m%d_%H%M%S";

// Nothing when there is a fault; all faults are in the event log.
std::optional<nlohmann::json> load_and_validate_config(const std::string &file_name);

// Only the owner may read the file, since it holds the secret. A failure is in the event log.
bool save_config(const nlohmann::json &config, const std::string &file_name);

// The entry of a device that was just added: nothing is sampled yet, options have their presets.
nlohmann::json create_device_entry(const KindSpec &kind, const std::string &uid);

// What is wrong with the UID text of an entry. Devices without UID stay in the file, but aren't logged.
enum class UidState { EMPTY, INVALID, OUT_OF_RANGE, GOOD };
UidState check_uid(const std::string &uid);
