#include "simulator/devices/surroundings.h"

namespace {

constexpr int COLUMNS = 80, ROWS = 60;

struct Point {
    double x, y;
};

// A rounded bar between two points. A hand consists of several.
struct Limb {
    Point from, to;
    double radius;

    double distance(Point p) const { // from the surface, negative inside
        const double dx = to.x - from.x, dy = to.y - from.y;
        const double along = ((p.x - from.x) * dx + (p.y - from.y) * dy) / (dx * dx + dy * dy);
        const double nearest = std::clamp(along, 0.0, 1.0);
        return std::hypot(p.x - from.x - nearest * dx, p.y - from.y - nearest * dy) - radius;
    }
};

// Coordinates are relative to the middle of the palm.
constexpr Limb HAND[] = {
    {{0, -1}, {0, 5}, 7},         {{0, 8}, {3, 70}, 5.5},     {{-5, 3}, {-15, -5}, 2.2},    {{-5, -5}, {-8, -18}, 1.9},
    {{-1.7, -6}, {-2.5, -21}, 2}, {{1.8, -6}, {3, -20}, 1.9}, {{5.2, -5}, {8.5, -16}, 1.7},
};

// Returns an image of a warm hand in front of a wall, in °C.
std::array<double, COLUMNS * ROWS> measure(const SimulatedDevice &device) {
    const Point hand = {40 + 24 * wave(device, 9s), 34 + 8 * wave(device, 7s, 0.3)};
    const double room = get_room_temperature(device);
    std::array<double, COLUMNS * ROWS> image;
    for (size_t i = 0; i < image.size(); ++i) {
        const double column = double(i % COLUMNS), row = double(i / COLUMNS);
        double distance = INFINITY;
        for (const Limb &limb : HAND)
            distance = std::min(distance, limb.distance({column - hand.x, row - hand.y}));
        const double wall = room - 0.02 * row + 0.3 * std::sin(column / 13);
        const double warmth = std::clamp(0.5 - distance / 3, 0.0, 1.0); // colder towards the edges
        image[i] = wall + warmth * (33.5 - wall);
    }
    return image;
}

// Calls f with the index of each pixel in a region, given as first column, first row, last column, last row.
template <class F> void for_region(const json &region, F f) {
    for (int row = region[1]; row <= region[3]; ++row) {
        for (int column = region[0]; column <= region[2]; ++column)
            f(size_t(row * COLUMNS + column));
    }
}

} // namespace

static const Behaviour thermal_imaging("thermal_imaging", [](SimulatedDevice &device) {
    enum Transfer { CALLBACK_HIGH_CONTRAST_IMAGE = 2, CALLBACK_TEMPERATURE_IMAGE = 3 };

    device.set("get_spotmeter_config", {39, 29, 40, 30});
    device.set("get_high_contrast_config", {{0, 0, 79, 59}, 64, {4800, 512}, 2});
    const auto to_kelvin = [&device](double celsius) {
        return std::lround((celsius + 273.15) * (device.get("get_resolution") == 0 ? 10 : 100));
    };

    device.every("image", 111ms, [&device, to_kelvin, skip = false]() mutable {
        const json transfer = device.get("get_image_transfer_config");
        if (transfer == CALLBACK_HIGH_CONTRAST_IMAGE) {
            const auto image = measure(device);
            double low = INFINITY, high = -INFINITY;
            for_region(device.get("get_high_contrast_config")["region_of_interest"], [&](size_t i) {
                low = std::min(low, image[i]);
                high = std::max(high, image[i]);
            });
            json pixels;
            for (double celsius : image)
                pixels.push_back(int(std::clamp(255 * (celsius - low) / std::max(high - low, 0.1), 0.0, 255.0)));
            device.callback("CALLBACK_HIGH_CONTRAST_IMAGE", pixels);
        } else if (transfer == CALLBACK_TEMPERATURE_IMAGE && (skip = !skip)) { // half as often: twice the data
            json pixels;
            for (double celsius : measure(device))
                pixels.push_back(to_kelvin(celsius));
            device.callback("CALLBACK_TEMPERATURE_IMAGE", pixels);
        }
    });

    device.live("get_statistics", [&device, to_kelvin] {
        const auto image = measure(device);
        double sum = 0, low = INFINITY, high = -INFINITY;
        int count = 0;
        for_region(device.get("get_spotmeter_config"), [&](size_t i) {
            sum += image[i];
            low = std::min(low, image[i]);
            high = std::max(high, image[i]);
            ++count;
        });
        // Every three minutes, a shutter covers the lens for a moment.
        const double since_shutter = std::fmod(device.seconds(), 180);
        const int ffc_status = since_shutter < 177 ? 3 : since_shutter < 179 ? 1 : 2;
        const int chip = int(30'300 + 40 * wave(device, 60s)), housing = int(29'900 + 30 * wave(device, 80s));
        return json{{to_kelvin(sum / count), to_kelvin(high), to_kelvin(low), count},
                    {chip, 30'290, housing, 29'890}, // always in 1/100 K
                    device.get("get_resolution"),
                    ffc_status,
                    {false, false}};
    });
});
