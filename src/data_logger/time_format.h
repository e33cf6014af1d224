#pragma once

#include <array>
#include <chrono>
#include <string>
#include <string_view>

// How times are written. All but the last two pairs are in local time; "strftime" uses a pattern of the user's.
inline constexpr std::array<std::string_view, 9> TIME_FORMATS = {
    "de", "de-msec", "us", "us-msec", "iso", "iso-msec", "unix", "unix-msec", "strftime",
};

// A format that is none of these gives "unix". A pattern that can't be applied gives a text that begins with "Error: ".
std::string format_time(std::chrono::system_clock::time_point time, std::string_view format,
                        const std::string &strftime_pattern = "");
