#pragma once

#include <optional>
#include <variant>

#include "core/inventory.h"

// The maker's server lists the published versions in two files, a line for each: "quorblets:ptc_v2:2.0.1".
// "latest_versions.txt" has the newest of each item, "all_versions.txt" has all of them.

enum VersionListError {
    ERROR_DOWNLOAD = 1, // the server can't be reached
    ERROR_PARSE_SPLIT,
    ERROR_PARSE_VERSION_SPLIT,
    ERROR_PARSE_VERSION_INTS,
    ERROR_SERVER_ERROR,
    ERROR_UNKNOWN_WHILE_DOWNLOADING,
    ERROR_CERTIFICATE_DATE, // the server can't prove who it is, at the time that this computer's clock shows
};

// The question that may help its user, for an error of downloading; empty for others.
QString question_for_user(int error);

// The versions, or the code of an error. One bad line makes the whole of both lists useless.
using VersionListResult = std::variant<int, LatestFirmwares>;

QString download_version_list(const QString &name); // blocks: call it in a job

// "2.4.20", or "1.14" as board images have it.
std::optional<Version> parse_version(const QString &text);

VersionListResult parse_version_lists(const QString &latest_versions, const QString &all_versions);

// Downloads both lists, in up to three tries. Blocks: call it in a job.
VersionListResult fetch_latest_fw_versions();
