#pragma once

#include <QPainter>

// Draws an outline inside the rectangle. Its filled bars are sharp at any screen scaling, unlike a pen's lines.
inline void draw_rect(QPainter &painter, int x, int y, int width, int height, int thickness, const QColor &color) {
    painter.fillRect(x, y, width, thickness, color);
    painter.fillRect(x, y, thickness, height, color);
    painter.fillRect(x, y + height - thickness, width, thickness, color);
    painter.fillRect(x + width - thickness, y, thickness, height, color);
}
