#include "simulator/devices/gps_receiver.h"

#include <chrono>

namespace {

constexpr double LATITUDE = 54.179, LONGITUDE = 7.893, RADIUS = 300, SPEED = 5; // degrees, metres, metres per second
constexpr double METRES_PER_DEGREE = 111'195, RADIANS = M_PI / 180;

json get_date_time() {
    using namespace std::chrono;
    const auto now = floor<milliseconds>(system_clock::now());
    const auto today = floor<days>(now);
    const year_month_day date(today);
    const hh_mm_ss time(now - today);
    return {10'000 * unsigned(date.day()) + 100 * unsigned(date.month()) + unsigned(int(date.year()) % 100),
            10'000'000 * time.hours().count() + 100'000 * time.minutes().count() + 1000 * time.seconds().count() +
                time.subseconds().count()};
}

} // namespace

GpsReceiver::GpsReceiver(SimulatedDevice &device) : device_(device), fix_at_(std::make_shared<double>(0)) {
    device.on("restart", [&device, fix_at = fix_at_](const json &type) {
        constexpr double SEARCH[] = {0, 3, 10, 10}; // in seconds
        *fix_at = device.seconds() + SEARCH[std::min(type.get<size_t>(), std::size(SEARCH) - 1)];
    });
    device.live("get_altitude", [&device] { return json{150 + 40 * wave(device, 9s), 4100}; });
    device.live("get_motion", [receiver = *this] {
        const double course = std::fmod(receiver.angle() / RADIANS + 90, 360);
        return json{int(100 * course), int(100 * 3.6 * SPEED)};
    });
    device.live("get_date_time", get_date_time);
}

double GpsReceiver::angle() const {
    return device_.seconds() * SPEED / RADIUS;
}

json GpsReceiver::get_coordinates() const {
    if (!has_fix())
        return {0, "U", 0, "U"};
    const double north = RADIUS * std::cos(angle()) / METRES_PER_DEGREE;
    const double east = RADIUS * std::sin(angle()) / METRES_PER_DEGREE / std::cos(LATITUDE * RADIANS);
    return {int(1e6 * (LATITUDE + north)), "N", int(1e6 * (LONGITUDE + east)), "E"};
}

json GpsReceiver::get_satellite(int satellite, double phase) const {
    const double way = device_.seconds() / 600 + satellite * 0.618 + phase;
    const double elevation = 85 * std::sin(2 * M_PI * way);
    if (elevation < 0)
        return {0, 0, 0};
    return {int(elevation), int(std::fmod(360 * way + 40 * satellite, 360)), int(15 + elevation / 3)};
}

std::vector<int> GpsReceiver::find_satellites(int minimum_elevation, double phase) const {
    std::vector<int> found;
    for (int satellite = 1; satellite <= 32; ++satellite) {
        if (get_satellite(satellite, phase)[0] >= minimum_elevation)
            found.push_back(satellite);
    }
    return found;
}
