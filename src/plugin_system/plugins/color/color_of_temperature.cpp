#include "plugin_system/plugins/color/color_of_temperature.h"

#include <algorithm>
#include <cmath>
#include <iterator>

QColor get_color_of_temperature(int kelvin) {
    static constexpr struct {
        double kelvin, red, green, blue;
    } KNOWN[] = {
        {1000, 255, 56, 0},     {1900, 255, 132, 0},    {2000, 255, 137, 18},   {3000, 255, 180, 107},
        {4000, 255, 209, 163},  {5000, 255, 228, 206},  {6500, 255, 249, 253},  {6600, 254, 249, 255},
        {8000, 227, 233, 255},  {10000, 204, 219, 255}, {20000, 168, 197, 255}, {30000, 159, 191, 255},
        {40000, 155, 188, 255},
    };
    const double wanted = std::clamp<double>(kelvin, std::begin(KNOWN)->kelvin, std::rbegin(KNOWN)->kelvin);
    const auto *above = std::next(std::begin(KNOWN));
    while (above->kelvin < wanted)
        ++above;
    const auto *below = std::prev(above);

    // Interpolates between reciprocals, since equal steps of these look equal.
    const double part = (1 / below->kelvin - 1 / wanted) / (1 / below->kelvin - 1 / above->kelvin);
    const auto mix = [part](double from, double to) { return int(std::lround(std::lerp(from, to, part))); };
    return QColor(mix(below->red, above->red), mix(below->green, above->green), mix(below->blue, above->blue));
}
