#include "widgets/fixed_size_label.h"

#include <gtest/gtest.h>

TEST(FixedSizeLabel, KeepsItsWidestSizeUntilItIsReset) {
    FixedSizeLabel label("1000.125 hPa");
    const QSize wide = label.sizeHint();
    label.setText("9 hPa");
    EXPECT_EQ(label.sizeHint(), wide);

    label.reset_maximum_size_hint();
    EXPECT_LT(label.sizeHint().width(), wide.width());
}
