#pragma once

#include "bindings/quorblet_lcd_128x64.h"
#include "widgets/scribble_widget.h"

namespace lcd_128x64 {

// A canvas that shows where the display is touched, and the last swipe.
class TouchScribbleWidget : public ScribbleWidget {
public:
    TouchScribbleWidget();

    void touch_position(const QuorbletLCD128x64::TouchPosition &position);
    void touch_gesture(const QuorbletLCD128x64::TouchGesture &gesture); // drawn with the next position

private:
    void paint_overlay(QPaintEvent *event, QPainter &painter) override;
    void paint_touch(QPainter &painter) const;
    void paint_gesture(QPainter &painter) const;

    QuorbletLCD128x64::TouchPosition position_{.age = UINT32_MAX};
    QuorbletLCD128x64::TouchGesture gesture_{.age = UINT32_MAX};
};

} // namespace lcd_128x64
