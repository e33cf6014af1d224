#pragma once

#include <cstddef>
#include <vector>

namespace distance_ir {

// The natural cubic spline through given points: a smooth curve, straight at both ends.
class NaturalSpline {
public:
    struct Point {
        double x, y;
    };

    // Requires at least three points with strictly ascending x. Otherwise, returns false and keeps the old curve.
    bool set_points(const std::vector<Point> &points);

    size_t get_index(double x) const; // of the segment that contains x
    double get_value(double x) const; // 0 without points

private:
    // y + c t + b t² + a t³, where t is the distance from x.
    struct Segment {
        double x, y, a, b, c;
    };

    std::vector<Segment> segments_;
};

} // namespace distance_ir
