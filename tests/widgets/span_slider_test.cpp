#include <gtest/gtest.h>

#include <QSignalSpy>
#include <QSpinBox>
#include <QStyleOptionSlider>
#include <QTest>

#include "widgets/span_slider.h"

using Span = std::pair<int, int>;

namespace {

struct Slider : QxtSpanSlider {
    Slider(int lower, int upper) {
        setRange(0, 100);
        setSpan(lower, upper);
        resize(400, 30);
    }

    Span span() const { return {lowerValue(), upperValue()}; }

    QPoint center_at(int position) const {
        QStyleOptionSlider option;
        initStyleOption(&option);
        option.sliderPosition = position;
        return style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this).center();
    }

    void drag(int from, int to) {
        QTest::mousePress(this, Qt::LeftButton, {}, center_at(from));
        move(center_at(to));
        QTest::mouseRelease(this, Qt::LeftButton, {}, center_at(to));
    }

    void move(const QPoint &point) {
        QMouseEvent event(QEvent::MouseMove, point, Qt::NoButton, Qt::LeftButton, {});
        mouseMoveEvent(&event);
    }
};

} // namespace

TEST(SpanSlider, KeepsItsValuesInOrderAndInRange) {
    Slider slider(0, 0);
    QSignalSpy changes(&slider, &QxtSpanSlider::spanChanged);
    slider.setSpan(80, 20);
    EXPECT_EQ(slider.span(), Span(20, 80));
    slider.setSpan(20, 80);
    EXPECT_EQ(changes.size(), 1) << "the second call changed nothing";
    slider.setRange(30, 50);
    EXPECT_EQ(slider.span(), Span(30, 50));
    EXPECT_EQ(changes.size(), 2);
    slider.setSpan(-5, 500);
    EXPECT_EQ(slider.span(), Span(30, 50));
}

TEST(SpanSlider, HandlesPassOrStopEachOther) {
    const struct {
        QxtSpanSlider::HandleMovementMode mode;
        Span before;
        int from, to;
        Span after;
    } CASES[] = {
        {QxtSpanSlider::FreeMovement, {20, 50}, 50, 70, {20, 70}},
        {QxtSpanSlider::FreeMovement, {20, 50}, 20, 70, {50, 70}}, // in a single mouse move
        {QxtSpanSlider::FreeMovement, {20, 50}, 50, 10, {10, 20}},
        {QxtSpanSlider::FreeMovement, {50, 50}, 50, 30, {30, 50}}, // overlapping handles: the direction decides
        {QxtSpanSlider::FreeMovement, {50, 50}, 50, 70, {50, 70}},
        {QxtSpanSlider::NoCrossing, {20, 50}, 20, 70, {50, 50}},
        {QxtSpanSlider::NoCrossing, {20, 50}, 50, 10, {20, 20}},
        {QxtSpanSlider::NoOverlapping, {20, 50}, 20, 70, {49, 50}},
        {QxtSpanSlider::NoOverlapping, {20, 50}, 50, 10, {20, 21}},
    };
    for (const bool tracking : {true, false}) {
        for (const auto &[mode, before, from, to, after] : CASES) {
            Slider slider(before.first, before.second);
            slider.setTracking(tracking);
            slider.setHandleMovementMode(mode);
            slider.drag(from, to);
            EXPECT_EQ(slider.span(), after) << from << " to " << to << ", mode " << mode << ", tracking " << tracking;
        }
    }
}

TEST(SpanSlider, FollowsTheMouseWhileAHandleIsPressed) {
    Slider slider(20, 50);
    QTest::keyClick(&slider, Qt::Key_Right);
    QTest::mousePress(&slider, Qt::LeftButton, {}, slider.center_at(50));
    slider.move(slider.center_at(70));
    EXPECT_EQ(slider.upperValue(), 70);
    slider.move({200, 5000});
    EXPECT_EQ(slider.span(), Span(20, 50)) << "the handle returns while the mouse is far away";
    QTest::mouseRelease(&slider, Qt::LeftButton, {}, {200, 5000});
    slider.move(slider.center_at(90));
    EXPECT_EQ(slider.span(), Span(20, 50));
}

TEST(SpanSlider, StaysInSyncWithItsSpinBoxes) {
    widgetSpinBoxSpanSlider range;
    range.set_range(0, 100);
    range.span_slider->setSpan(30, 50);
    const auto shown = [&] { return Span(range.sbox_lower->value(), range.sbox_upper->value()); };
    EXPECT_EQ(shown(), Span(30, 50));
    range.sbox_lower->setValue(60);
    EXPECT_EQ(shown(), Span(50, 60));
    range.sbox_upper->setValue(20);
    EXPECT_EQ(shown(), Span(20, 50));

    range.show();
    range.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&range));
    range.sbox_upper->setFocus();
    range.sbox_upper->selectAll();
    QTest::keyClicks(range.sbox_upper, "90"); // "9" alone is below the lower value, 20
    EXPECT_EQ(shown(), Span(20, 90));
    EXPECT_EQ(range.span_slider->upperValue(), 90);
    range.sbox_upper->selectAll();
    QTest::keyClicks(range.sbox_upper, "10");
    EXPECT_EQ(range.span_slider->lowerValue(), 10);
    QTest::keyClick(range.sbox_upper, Qt::Key_Return);
    EXPECT_EQ(shown(), Span(10, 20));
}
