#pragma once

#include <optional>
#include <variant>

#include "core/inventory.h"

// The manufacturer's server lists the published versions in two files, with lines like "quorblets:ptc_v2:2.0.1".
// "latest_versions.txt" has the latest version of each item, "all_versions.txt" has all versions.

enum VersionListError {
    ERROR_DOWNLOAD = 1, // the server can't be reached
    ERROR_PARSE_SPLIT,
    ERROR_PARSE_VERSION_SPLIT,
    ERROR_PARSE_VERSION_INTS,
    ERROR_SERVER_ERROR,
    ERROR_UNKNOWN_WHILE_DOWNLOADING,
    ERROR_CERTIFICATE_DATE, // the server's certificate isn't valid at this computer's time
};

// Returns a question that may help the user to solve a download error. Empty for other errors.
QString question_for_user(int error);

// The versions, or a VersionListError. A single invalid line makes both lists invalid.
using VersionListResult = std::variant<int, LatestFirmwares>;

QString download_version_list(const QString &name); // blocks: call it in a job

// Parses "2.4.20", or "1.14" as used for board images.
std::optional<Version> parse_version(const QString &text);

VersionListResult parse_version_lists(const QString &latest_versions, const QString &all_versions);

// Downloads both lists, in up to three tries. Blocks: call it in a job.
VersionListResult fetch_latest_fw_versions();
