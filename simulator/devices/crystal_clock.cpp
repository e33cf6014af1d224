#include "simulator/devices/crystal_clock.h"

using namespace std::chrono;

namespace {

constexpr sys_days START = year(2000) / 1 / 1;
constexpr const char *MATCHED[] = {"month", "day", "hour", "minute", "second", "weekday"};

// Derives the weekday from the date.
json to_date_time(int64_t timestamp) {
    const sys_time<milliseconds> time = START + milliseconds(timestamp);
    const auto midnight = floor<days>(time);
    const year_month_day date(midnight);
    const hh_mm_ss clock(time - midnight);
    return {{"year", int(date.year())},
            {"month", unsigned(date.month())},
            {"day", unsigned(date.day())},
            {"hour", clock.hours().count()},
            {"minute", clock.minutes().count()},
            {"second", clock.seconds().count()},
            {"centisecond", clock.subseconds().count() / 10},
            {"weekday", weekday(midnight).iso_encoding()},
            {"timestamp", timestamp}};
}

int64_t to_timestamp(const json &time) {
    const auto get = [&](const char *name) { return time[name].get<int>(); };
    const year_month_day date = year(get("year")) / get("month") / get("day");
    if (!date.ok())
        throw Refusal{1};
    const auto since_midnight = hours(get("hour")) + minutes(get("minute")) + seconds(get("second"));
    return milliseconds(sys_days(date) - START + since_midnight).count() + 10 * get("centisecond");
}

} // namespace

void equip_clock(SimulatedDevice &device, double fast_ppm, CrystalClock::Seconds seconds) {
    auto clock = std::make_shared<CrystalClock>(fast_ppm, std::move(seconds));
    auto weekdays_ahead = std::make_shared<int>(0); // of the correct one: the device accepts any weekday
    clock->set_timestamp(duration_cast<milliseconds>(system_clock::now() - START).count());

    const auto get_time = [clock, weekdays_ahead] {
        json time = to_date_time(clock->get_timestamp());
        time["weekday"] = (time["weekday"].get<int>() - 1 + *weekdays_ahead) % 7 + 1;
        return time;
    };
    const auto get_values = [get_time] {
        const json time = get_time();
        return json{time["year"],   time["month"],       time["day"],     time["hour"],     time["minute"],
                    time["second"], time["centisecond"], time["weekday"], time["timestamp"]};
    };
    const bool tells_timestamp =
        device.device_class().find_function("get_date_time")->response.find("timestamp") != std::string_view::npos;
    device.live("get_timestamp", [clock] { return clock->get_timestamp(); });
    device.live("get_date_time", [get_values, tells_timestamp] {
        json values = get_values();
        if (!tells_timestamp)
            values.erase(8);
        return values;
    });
    device.live("CALLBACK_DATE_TIME", get_values);
    device.answer("set_date_time", [clock, weekdays_ahead](const json &time) {
        clock->set_timestamp(to_timestamp(time));
        const int calendar = to_date_time(clock->get_timestamp())["weekday"];
        *weekdays_ahead = (time["weekday"].get<int>() - calendar + 7) % 7;
    });
    device.on_change("get_offset", [&device, clock] { clock->set_offset(device.get("get_offset")); });
    keep_settings(device, {"offset"});

    // An alarm with an interval is set to the time at which the interval ends.
    const auto arm = [&device, clock](const json &alarm) {
        const json next = to_date_time(clock->get_timestamp() + 1000 * alarm["interval"].get<int64_t>());
        json values = {{"weekday", -1}};
        for (const char *name : {"month", "day", "hour", "minute", "second"})
            values[name] = next[name];
        device.store("get_alarm", values);
    };
    const auto matches_any = [](const json &alarm) {
        return std::ranges::all_of(MATCHED, [&](const char *name) { return alarm[name] == -1; });
    };
    device.set("get_alarm", {-1, -1, -1, -1, -1, -1, -1});
    device.on("set_alarm", [arm, matches_any](const json &alarm) {
        if (matches_any(alarm) && alarm["interval"] > 0)
            arm(alarm);
    });
    device.every("alarm", 20ms, [&device, get_time, get_values, arm, matches_any, matched = false]() mutable {
        const json alarm = device.get("get_alarm"), time = get_time();
        const bool matches = !matches_any(alarm) && std::ranges::all_of(MATCHED, [&](const char *name) {
            return alarm[name] == -1 || alarm[name] == time[name];
        });
        if (std::exchange(matched, matches) || !matches)
            return;
        device.callback("CALLBACK_ALARM", get_values());
        if (alarm["interval"] > 0)
            arm(alarm);
    });
}
