#pragma once

#include <optional>
#include <span>
#include <vector>

#include "widgets/plot_options.h"

// The points of a plot's curves. Points that have left the x axis are dropped.
class PlotCurves {
public:
    struct Point {
        double x, y;
        bool jump; // not connected to the previous point
    };
    struct Curve {
        std::vector<Point> points; // sorted by x
        bool visible = true;
        bool jump_pending = false;
    };
    struct Range {
        double min, max;
        bool operator==(const Range &) const = default;
    };

    PlotCurves(size_t count, const PlotOptions &options);

    void add_point(size_t curve, double x, PlotValue y); // x must not be below that of the curve's last point
    void set_data(size_t curve, std::span<const double> x, std::span<const double> y);
    void set_visible(size_t curve, bool visible);
    void interrupt(size_t curve); // the next point begins a new line
    void clear();                 // keeps the visibility

    const std::vector<Curve> &curves() const { return curves_; }
    std::optional<Range> x_range() const;                            // of all curves
    const std::optional<Range> &y_range() const { return y_range_; } // of the visible ones
    bool has_integers() const { return has_integers_.value_or(false); }

private:
    void drop_points_left_of_axis(double newest_x);
    void measure_y();

    std::vector<Curve> curves_;
    std::optional<Range> y_range_;
    std::optional<bool> has_integers_; // determined by the first value
    PlotOptions::Motion motion_;
    double x_diff_;
    bool shrinkable_;
};
