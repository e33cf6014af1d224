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

    // Refuses fewer than three points, and any whose x isn't larger than the one before. The old curve then stays.
    bool set_points(const std::vector<Point> &points);

    size_t get_index(double x) const; // of the segment that shows the curve at x
    double get_value(double x) const; // 0 without points

private:
    // y + c t + b t² + a t³, with t counted from x.
    struct Segment {
        double x, y, a, b, c;
    };

    std::vector<Segment> segments_;
};

} // namespace distance_ir
