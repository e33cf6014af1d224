#include "plugin_system/plugins/joystick/joystick_frame.h"

#include <QPainter>

namespace joystick {

constexpr int REACH = 100, MARGIN = 10, CENTER = REACH + MARGIN;
constexpr int DOT_RADIUS = 5;

JoystickFrame::JoystickFrame() {
    setFixedSize(2 * CENTER, 2 * CENTER);
    set_position(0, 0);
}

void JoystickFrame::set_position(int x, int y) {
    dot_ = {CENTER + x, CENTER - y};
    update();
}

void JoystickFrame::set_pressed(bool pressed) {
    pressed_ = pressed;
    update();
}

void JoystickFrame::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(0.5, 0.5); // to the centres of the pixels, or the lines would be blurred
    painter.setPen(Qt::red);
    painter.drawLine(CENTER, CENTER - REACH, CENTER, CENTER + REACH);
    painter.drawLine(CENTER - REACH, CENTER, CENTER + REACH, CENTER);
    if (pressed_)
        painter.setBrush(Qt::red);
    painter.drawEllipse(dot_, DOT_RADIUS, DOT_RADIUS);
}

} // namespace joystick
