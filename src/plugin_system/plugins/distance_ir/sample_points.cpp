#include "plugin_system/plugins/distance_ir/sample_points.h"

#include <algorithm>
#include <stdexcept>

#include <QStringList>

#include "core/numbers.h"
#include "core/utf8.h"
#include "plugin_system/plugins/distance_ir/natural_spline.h"

namespace distance_ir {

namespace {

std::invalid_argument malformed(int error_code) {
    return std::invalid_argument("Sample points file is malformed (error code " + std::to_string(error_code) + ")");
}

int parse_number(const QString &text) {
    bool ok = false;
    const int number = text.trimmed().toInt(&ok);
    if (!ok)
        throw malformed(3);
    return number;
}

} // namespace

std::vector<SamplePoint> parse_sample_points(const QByteArray &text) {
    std::vector<SamplePoint> points;
    for (const QString &whole_line : decode_text(text).split('\n')) {
        QString line = whole_line.section('#', 0, 0).trimmed();
        if (line.startsWith(QChar::ByteOrderMark))
            line.remove(0, 1);
        if (line.isEmpty())
            continue;
        const QStringList fields = line.split(':');
        if (fields.size() != 2)
            throw malformed(fields.size() < 2 ? 1 : 2);
        points.push_back({parse_number(fields[0]), parse_number(fields[1])});
    }
    return points;
}

SamplingPoints sample_interpolate(const std::vector<SamplePoint> &points) {
    std::vector<NaturalSpline::Point> knots;
    for (const auto &[distance, analog_value] : points)
        knots.push_back({double(analog_value), double(distance)});
    NaturalSpline spline;
    if (!spline.set_points(knots))
        throw std::invalid_argument("There must be at least three sample points, sorted by ascending analog value");

    const auto [farthest, lowest_value] = points.front();
    const auto [nearest, highest_value] = points.back();
    if (farthest <= nearest)
        throw std::invalid_argument("The first sample point must have the largest distance, the last one the smallest");
    constexpr int MAX_DISTANCE = UINT16_MAX / 100;
    if (nearest < 0 || farthest > MAX_DISTANCE)
        throw std::invalid_argument("Distances must be between 0 and " + std::to_string(MAX_DISTANCE) + " cm");

    SamplingPoints table;
    for (int i = 0; i < NUM_VALUES; ++i) {
        double distance = spline.get_value(i * DIVIDER);
        if (i < floor_div(lowest_value, DIVIDER))
            distance = farthest;
        else if (i >= floor_div(highest_value, DIVIDER))
            distance = nearest;
        table[size_t(i)] = checked<uint16_t>(round_half_even(std::clamp<double>(distance, nearest, farthest) * 100));
    }
    return table;
}

} // namespace distance_ir
