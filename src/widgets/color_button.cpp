#include "widgets/color_button.h"

#include "widgets/painting.h"

void ColorButton::initialize(const QVector<QColor> &brightness_colors, const QColor &background_color,
                             const QColor &border_color, Style style) {
    brightness_colors_ = brightness_colors;
    background_color_ = background_color.isValid() ? background_color : palette().color(QPalette::Window);
    border_color_ = border_color.isValid() ? border_color : palette().color(QPalette::WindowText);
    style_ = style;
    brightness_ = 0;
    update();
}

void ColorButton::switch_on(int brightness) {
    on_ = true;
    brightness_ = brightness;
    update();
}

void ColorButton::switch_off() {
    on_ = false;
    update();
}

void ColorButton::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    const QColor color = on_ ? brightness_colors_.value(brightness_, background_color_) : background_color_;
    const int line = hasFocus() ? 3 : 1;
    if (style_ == Style::rectangular) {
        painter.fillRect(rect(), color);
        draw_rect(painter, 0, 0, width(), height(), line, border_color_);
    } else {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(border_color_, line));
        painter.setBrush(color);
        painter.drawEllipse(rect().adjusted(line, line, -line, -line));
    }
}
