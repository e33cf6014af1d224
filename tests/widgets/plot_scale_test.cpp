#include "widgets/plot_scale.h"

#include <gtest/gtest.h>

TEST(PlotScale, FindsRoundTicksAroundTheValues) {
    struct Case {
        double min, max, resolution;
        bool integers;
        TickConfig expected;
    };
    const Case cases[] = {
        {0, 0, 0, false, {-0.6, 0.6, 0.2, 4}},
        {5, 5, 0, true, {4, 6, 1, 5}},
        {0, 100, 0, true, {0, 100, 20, 4}},
        {0, 9, 0, true, {0, 10, 2, 4}},
        {0, 3, 0, true, {0, 3, 1, 5}},
        {0, 3, 0, false, {0, 3, 0.5, 5}},
        {0, 1.8, 0, false, {0, 2, 0.5, 5}},
        {-1.2, 3.4, 0, false, {-2, 4, 1, 5}},
        {0.1, 0.2, 0, false, {0.1, 0.2, 0.02, 4}},
        {1000, 1003, 1, true, {990, 1015, 5, 5}},
    };
    for (const auto &[min, max, resolution, integers, expected] : cases) {
        SCOPED_TRACE(testing::Message() << min << " to " << max << ", resolution " << resolution);
        const TickConfig ticks = find_y_ticks({min, max}, resolution, integers);
        EXPECT_NEAR(ticks.value_min, expected.value_min, 1e-9);
        EXPECT_NEAR(ticks.value_max, expected.value_max, 1e-9);
        EXPECT_NEAR(ticks.step_size, expected.step_size, 1e-9);
        EXPECT_EQ(ticks.step_subdivision_count, expected.step_subdivision_count);
    }
}

TEST(PlotScale, FindsTicksForValuesTooLargeForSmallSteps) {
    for (const double value : {1e17, -1e17, 3e38}) {
        const TickConfig ticks = find_y_ticks({value, value}, 0.01, false);
        EXPECT_LT(ticks.value_min, ticks.value_min + ticks.step_size);
        EXPECT_LE(ticks.value_min, value);
        EXPECT_GE(ticks.value_max, value);
        EXPECT_LE((ticks.value_max - ticks.value_min) / ticks.step_size, 10);
    }
}
