#include "widgets/knob_widget.h"

#include <gtest/gtest.h>

namespace {

// Finds the marker line or needle, the darkest or reddest spot on a circle, in degrees clockwise from 12 o'clock.
double pointer_angle(KnobWidget &knob, double radius) {
    const QImage image = knob.grab().toImage();
    const QPointF center(knob.width() / 2 + 0.5, knob.height() / 2 + 0.5);
    double angle = 0;
    int least = 1000;
    for (double degrees = -180; degrees < 180; degrees += 1) {
        const double radians = degrees * 3.14159265 / 180;
        const QPointF at = center + radius * QPointF(std::sin(radians), -std::cos(radians));
        const int green = qGreen(image.pixel(int(at.x()), int(at.y())));
        if (green < least) {
            least = green;
            angle = degrees;
        }
    }
    return angle;
}

} // namespace

TEST(KnobWidget, KeepsTheValueInAValidRange) {
    KnobWidget knob;
    EXPECT_EQ(knob.get_value(), 100);
    knob.set_value(-500);
    EXPECT_EQ(knob.get_value(), -100);
    knob.set_range(5, 5);
    EXPECT_EQ(knob.get_value(), 5);
    knob.set_value(7.5);
    EXPECT_EQ(knob.get_value(), 6);
}

TEST(KnobWidget, PointsToItsValue) {
    KnobWidget knob;
    knob.set_knob_radius(60);
    knob.set_scale_visible(false);
    knob.set_range(0, 10);
    knob.set_total_angle(180);
    knob.resize(knob.minimumSize());
    for (const auto &[value, angle] : {std::pair(0.0, -90.0), {5.0, 0.0}, {7.5, 45.0}, {10.0, 90.0}}) {
        knob.set_value(value);
        EXPECT_NEAR(pointer_angle(knob, 36), angle, 3) << value;
    }
    knob.set_knob_style(KnobWidget::STYLE_NEEDLE);
    knob.set_value(2.5);
    EXPECT_NEAR(pointer_angle(knob, 36), -45, 5);
}

TEST(KnobWidget, ItsSizeFollowsTheScale) {
    KnobWidget knob;
    const int with_numbers = knob.minimumWidth();
    knob.set_scale_text_visible(false);
    EXPECT_EQ(knob.minimumWidth(), 2 * (20 + 4 + 9 + 4 + 2));
    EXPECT_GT(with_numbers, knob.minimumWidth());
    knob.set_scale_visible(false);
    EXPECT_EQ(knob.minimumSize(), QSize(42, 42));
    EXPECT_EQ(knob.sizePolicy().horizontalPolicy(), QSizePolicy::Minimum);

    knob.set_dynamic_resize_enabled(true);
    knob.resize(200, 100);
    EXPECT_EQ(knob.sizePolicy().horizontalPolicy(), QSizePolicy::Expanding);
    knob.set_value(0); // 12 o'clock: the line reaches from 0.4 to 0.8 of a radius of 49
    EXPECT_LT(qGreen(knob.grab().toImage().pixel(100, 50 - 37)), 128);
}
