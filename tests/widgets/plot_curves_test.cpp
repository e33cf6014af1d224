#include "widgets/plot_curves.h"

#include <gtest/gtest.h>

namespace {

void add_seconds(PlotCurves &curves, size_t curve, int begin, int end) {
    for (int tenth = begin * 10; tenth < end * 10; ++tenth)
        curves.add_point(curve, tenth / 10.0, tenth / 10);
}

} // namespace

TEST(PlotCurves, FullCurveLosesItsOldestSecondAtOnce) {
    PlotCurves curves(2, {});
    add_seconds(curves, 0, 0, 20);
    curves.add_point(1, 0.7, 5);
    EXPECT_EQ(curves.x_range()->min, 0);

    curves.add_point(0, 20.0, 5);
    EXPECT_EQ(curves.x_range()->min, 1);
    EXPECT_TRUE(curves.curves()[1].points.empty());
    curves.add_point(0, 20.9, 5);
    EXPECT_EQ(curves.x_range()->min, 1);
}

TEST(PlotCurves, SmoothCurveLosesItsOldestPointEachTime) {
    PlotCurves curves(1, {.curve_motion = PlotOptions::smooth});
    add_seconds(curves, 0, 0, 20);
    const size_t full = curves.curves()[0].points.size();
    for (const double x : {20.0, 20.125, 20.25}) {
        curves.add_point(0, x, 5);
        EXPECT_GT(curves.x_range()->min, x - 20);
        EXPECT_EQ(curves.curves()[0].points.size(), full);
    }
}

TEST(PlotCurves, KeepOnlyThePointsThatTheAxisShows) {
    for (const auto motion : {PlotOptions::jump, PlotOptions::smooth}) {
        PlotCurves curves(1, {.curve_motion = motion});
        for (int i = 0; i < 4000; ++i) // a fast source that becomes slow
            curves.add_point(0, i / 200.0, i);
        for (int i = 0; i < 1000; ++i)
            curves.add_point(0, 20 + i / 2.0, i);
        EXPECT_LE(curves.curves()[0].points.size(), 41u);
    }
}

TEST(PlotCurves, YRangeFollowsTheVisibleCurves) {
    PlotCurves curves(2, {});
    curves.add_point(0, 0, 3);
    curves.add_point(1, 0, 100);
    curves.set_visible(1, false);
    curves.add_point(1, 1, -100);
    EXPECT_EQ(*curves.y_range(), (PlotCurves::Range{3, 3}));

    curves.clear();
    curves.add_point(1, 0, 7);
    EXPECT_FALSE(curves.y_range()) << "clearing keeps a curve hidden";
    curves.set_visible(1, true);
    EXPECT_EQ(*curves.y_range(), (PlotCurves::Range{7, 7}));
}

TEST(PlotCurves, YRangeOnlyGrowsIfItIsNotShrinkable) {
    PlotCurves curves(1, {.y_scale_shrinkable = false});
    const double x[] = {0, 1}, high[] = {-50, 80}, low[] = {10, 20};
    curves.set_data(0, x, high);
    curves.set_data(0, x, low);
    EXPECT_EQ(*curves.y_range(), (PlotCurves::Range{-50, 80}));
    curves.clear();
    curves.set_data(0, x, low);
    EXPECT_EQ(*curves.y_range(), (PlotCurves::Range{10, 20}));
}
