#pragma once

#include <QIcon>
#include <QPixmap>

// Returns a small square of one colour, for buttons that select this colour.
inline QIcon color_icon(const QColor &color) {
    QPixmap icon(16, 16);
    icon.fill(color);
    return icon;
}
