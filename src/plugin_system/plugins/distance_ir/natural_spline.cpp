#include "plugin_system/plugins/distance_ir/natural_spline.h"

#include <algorithm>

namespace distance_ir {

bool NaturalSpline::set_points(const std::vector<Point> &points) {
    const auto not_ascending = [](const Point &a, const Point &b) { return !(a.x < b.x); };
    if (points.size() < 3 || std::ranges::adjacent_find(points, not_ascending) != points.end())
        return false;

    const size_t last = points.size() - 1;
    std::vector<double> width(last), slope(last);
    for (size_t i = 0; i < last; ++i) {
        width[i] = points[i + 1].x - points[i].x;
        slope[i] = (points[i + 1].y - points[i].y) / width[i];
    }

    // Solves a tridiagonal system for the second derivatives, which are 0 at both ends: elimination, then substitution.
    std::vector<double> bend(points.size()), factor(points.size());
    for (size_t i = 1; i < last; ++i) {
        const double diagonal = 2 * (width[i - 1] + width[i]) - width[i - 1] * factor[i - 1];
        factor[i] = width[i] / diagonal;
        bend[i] = (6 * (slope[i] - slope[i - 1]) - width[i - 1] * bend[i - 1]) / diagonal;
    }
    for (size_t i = last - 1; i > 0; --i)
        bend[i] -= factor[i] * bend[i + 1];

    segments_.clear();
    for (size_t i = 0; i < last; ++i) {
        segments_.push_back({points[i].x, points[i].y, (bend[i + 1] - bend[i]) / (6 * width[i]), bend[i] / 2,
                             slope[i] - (bend[i + 1] + 2 * bend[i]) * width[i] / 6});
    }
    return true;
}

size_t NaturalSpline::get_index(double x) const {
    const auto next = std::ranges::upper_bound(segments_, x, {}, &Segment::x);
    return next == segments_.begin() ? 0 : size_t(next - segments_.begin()) - 1;
}

double NaturalSpline::get_value(double x) const {
    if (segments_.empty())
        return 0;
    const Segment &segment = segments_[get_index(x)];
    const double t = x - segment.x;
    return ((segment.a * t + segment.b) * t + segment.c) * t + segment.y;
}

} // namespace distance_ir
