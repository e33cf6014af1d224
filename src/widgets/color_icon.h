#pragma once

#include <QIcon>
#include <QPixmap>

// A small square of one colour, for a button that stands for it.
inline QIcon color_icon(const QColor &color) {
    QPixmap icon(16, 16);
    icon.fill(color);
    return icon;
}
