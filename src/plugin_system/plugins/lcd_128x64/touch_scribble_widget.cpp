#include "plugin_system/plugins/lcd_128x64/touch_scribble_widget.h"

#include <QPainter>

namespace lcd_128x64 {

constexpr int SCALE = 5;

// Minimum pressures that add a second and a third circle to a touch, and make the outline of a gesture thicker.
constexpr int FIRM = 101, HARD = 176;

// How long touches and gestures are shown.
constexpr uint32_t TOUCH_MS = 250, GESTURE_MS = 1000;

TouchScribbleWidget::TouchScribbleWidget() : ScribbleWidget(128, 64, SCALE, Qt::black, Qt::white, {}, false) {}

void TouchScribbleWidget::touch_position(const QuorbletLCD128x64::TouchPosition &position) {
    position_ = position;
    update();
}

void TouchScribbleWidget::touch_gesture(const QuorbletLCD128x64::TouchGesture &gesture) {
    gesture_ = gesture;
}

void TouchScribbleWidget::paint_overlay(QPaintEvent *, QPainter &painter) {
    if (position_.age < TOUCH_MS)
        paint_touch(painter);
    if (gesture_.age < GESTURE_MS)
        paint_gesture(painter);
}

void TouchScribbleWidget::paint_touch(QPainter &painter) const {
    const QPoint center = QPoint(position_.x, position_.y) * SCALE;
    painter.setPen(Qt::red);
    painter.drawEllipse(center, 15, 15);
    if (position_.pressure >= FIRM)
        painter.drawEllipse(center, 10, 10);
    if (position_.pressure >= HARD)
        painter.drawEllipse(center, 5, 5);
}

// Draws half an ellipse, whose round side points in the direction of the gesture.
void TouchScribbleWidget::paint_gesture(QPainter &painter) const {
    struct Half {
        QRect ellipse;
        int first_angle; // counter-clockwise from the right
    };
    static const std::map<int, Half> HALVES = {
        {QuorbletLCD128x64::GESTURE_LEFT_TO_RIGHT, {{-55, 20, 150, 20}, -90}},
        {QuorbletLCD128x64::GESTURE_RIGHT_TO_LEFT, {{20, 20, 150, 20}, 90}},
        {QuorbletLCD128x64::GESTURE_TOP_TO_BOTTOM, {{20, -55, 20, 150}, 180}},
        {QuorbletLCD128x64::GESTURE_BOTTOM_TO_TOP, {{20, 20, 20, 150}, 0}},
    };
    const auto half = HALVES.find(gesture_.gesture);
    if (half == HALVES.end())
        return;
    const int width = 1 + (gesture_.pressure_max >= FIRM) + (gesture_.pressure_max >= HARD);
    painter.setPen(QPen(Qt::darkGreen, width));
    painter.setBrush(Qt::green);
    painter.drawChord(half->second.ellipse, half->second.first_angle * 16, 180 * 16);
}

} // namespace lcd_128x64
