#pragma once

#include <QColor>
#include <QGuiApplication>
#include <QPalette>

class QWidget;

// For a widget's whole text; "" gives it its usual colour back.
void set_text_color(QWidget *widget, const QString &color);

// The same colour, in a tone that can be read in a dark or a light window. Most are chosen for light ones, and stay
// there.
QColor readable_color(const QColor &color, const QPalette &palette);

// The same for rich texts and style sheets: the name, or the number of another tone.
QString readable_name(const QString &color, const QPalette &palette = QGuiApplication::palette());
