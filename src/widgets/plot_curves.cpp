#include "widgets/plot_curves.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>

namespace {

void widen(std::optional<PlotCurves::Range> &range, double value) {
    if (range)
        range = {std::min(range->min, value), std::max(range->max, value)};
    else
        range = {value, value};
}

} // namespace

PlotCurves::PlotCurves(size_t count, const PlotOptions &options)
    : curves_(count), motion_(options.curve_motion), x_diff_(options.x_diff), shrinkable_(options.y_scale_shrinkable) {}

void PlotCurves::add_point(size_t index, double x, PlotValue y) {
    Curve &curve = curves_.at(index);
    if (!has_integers_)
        has_integers_ = y.is_integer();
    curve.points.push_back({x, y, std::exchange(curve.jump_pending, false)});
    if (curve.visible)
        widen(y_range_, y);
    drop_points_left_of_axis(x);
}

void PlotCurves::set_data(size_t index, std::span<const double> x, std::span<const double> y) {
    if (x.size() != y.size())
        throw std::invalid_argument("a curve needs as many y as x values");
    Curve &curve = curves_.at(index);
    curve.points.clear();
    for (size_t i = 0; i < x.size(); ++i)
        if (std::isfinite(x[i]) && std::isfinite(y[i]))
            curve.points.push_back({x[i], y[i], false});
    measure_y();
}

void PlotCurves::set_visible(size_t index, bool visible) {
    curves_.at(index).visible = visible;
    measure_y();
}

void PlotCurves::interrupt(size_t index) {
    curves_.at(index).jump_pending = true;
}

void PlotCurves::clear() {
    for (Curve &curve : curves_)
        curve = {.points = {}, .visible = curve.visible};
    y_range_.reset();
    has_integers_.reset();
}

std::optional<PlotCurves::Range> PlotCurves::x_range() const {
    std::optional<Range> range;
    for (const Curve &curve : curves_) {
        if (curve.points.empty())
            continue;
        widen(range, curve.points.front().x);
        widen(range, curve.points.back().x);
    }
    return range;
}

void PlotCurves::drop_points_left_of_axis(double newest_x) {
    // PlotOptions::jump moves the axis by whole units, so all points of a unit are dropped together.
    const auto is_left = [&](const Point &point) {
        return newest_x - (motion_ == PlotOptions::jump ? std::floor(point.x) : point.x) >= x_diff_;
    };
    bool dropped = false;
    for (Curve &curve : curves_) {
        if (curve.points.empty() || !is_left(curve.points.front()))
            continue;
        curve.points.erase(curve.points.begin(), std::ranges::partition_point(curve.points, is_left));
        dropped = true;
    }
    if (dropped)
        measure_y();
}

void PlotCurves::measure_y() {
    if (shrinkable_)
        y_range_.reset();
    for (const Curve &curve : curves_)
        if (curve.visible)
            for (const Point &point : curve.points)
                widen(y_range_, point.y);
}
