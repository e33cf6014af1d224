#pragma once

#include <QPainter>

// An outline of filled bars inside the rectangle: sharp at every scale of the screen, unlike a pen's line.
inline void draw_rect(QPainter &painter, int x, int y, int width, int height, int thickness, const QColor &color) {
    painter.fillRect(x, y, width, thickness, color);
    painter.fillRect(x, y, thickness, height, color);
    painter.fillRect(x, y + height - thickness, width, thickness, color);
    painter.fillRect(x + width - thickness, y, thickness, height, color);
}
