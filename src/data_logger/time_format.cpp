#include "data_logger/time_format.h"

#include <cstdlib>
#include <ctime>

using namespace std::chrono;

static std::tm to_local_time(sys_seconds time) {
    std::time_t seconds = system_clock::to_time_t(time);
    std::tm fields{};
    tzset(); // unlike localtime(), localtime_r() doesn't notice that the time zone has changed
    localtime_r(&seconds, &fields);
    return fields;
}

static std::string apply_pattern(const std::string &pattern, const std::tm &fields) {
    // strftime() returns 0 both for an empty result and for one that is too long. The trailing space tells them apart.
    char text[1024];
    size_t size = std::strftime(text, sizeof(text), (pattern + ' ').c_str(), &fields);
    return size == 0 ? "Error: The text is too long" : std::string(text, size - 1);
}

static std::string digits(long long value, size_t count) {
    std::string text = std::to_string(value);
    return std::string(count - std::min(count, text.size()), '0') + text;
}

static std::string utc_offset(const std::tm &fields) {
    long minutes = std::labs(fields.tm_gmtoff) / 60;
    return (fields.tm_gmtoff < 0 ? "-" : "+") + digits(minutes / 60, 2) + ":" + digits(minutes % 60, 2);
}

std::string format_time(system_clock::time_point time, std::string_view format, const std::string &strftime_pattern) {
    bool with_milliseconds = format.ends_with("-msec");
    if (with_milliseconds) {
        format.remove_suffix(5);
        time = round<milliseconds>(time);
    }
    auto second = floor<seconds>(time);
    std::string fraction = with_milliseconds ? digits(duration_cast<milliseconds>(time - second).count(), 3) : "";
    if (with_milliseconds)
        fraction.insert(0, format == "de" ? "," : ".");

    if (format == "strftime")
        return apply_pattern(strftime_pattern.c_str(), to_local_time(second)); // cut at the first null character
    if (format == "de")
        return apply_pattern("%d.%m.%Y %H:%M:%S", to_local_time(second)) + fraction;
    if (format == "us")
        return apply_pattern("%m/%d/%Y %H:%M:%S", to_local_time(second)) + fraction;
    if (format == "iso") {
        std::tm fields = to_local_time(second);
        return apply_pattern("%Y-%m-%dT%H:%M:%S", fields) + fraction + utc_offset(fields);
    }
    return std::to_string(second.time_since_epoch().count()) + fraction;
}
