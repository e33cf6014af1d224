#pragma once

#include <QWidget>

namespace joystick {

// A cross-hair with a dot at the position of the joystick.
class JoystickFrame : public QWidget {
    Q_OBJECT

public:
    JoystickFrame();

    void set_position(int x, int y); // -100..100 each
    void set_pressed(bool pressed);  // fills the dot

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QPoint dot_;
    bool pressed_ = false;
};

} // namespace joystick
