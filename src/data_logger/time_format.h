#pragma once

#include <array>
#include <chrono>
#include <string>
#include <string_view>

// Time formats. "unix" counts seconds since 1970, all others are in local time. "strftime" uses a pattern of the user.
inline constexpr std::array<std::string_view, 9> TIME_FORMATS = {
    "de", "de-msec", "us", "us-msec", "iso", "iso-msec", "unix", "unix-msec", "strftime",
};

// Treats unknown formats as "unix". If the result of strftime_pattern is too long, returns "Error: ..." instead.
std::string format_time(std::chrono::system_clock::time_point time, std::string_view format,
                        const std::string &strftime_pattern = "");
