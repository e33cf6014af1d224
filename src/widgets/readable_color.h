#pragma once

#include <QColor>
#include <QGuiApplication>
#include <QPalette>

class QWidget;

// Sets the colour of a widget's text, in a readable tone. "" restores the default colour.
void set_text_color(QWidget *widget, const QString &color);

// Returns a tone of the colour that is readable in a window with this palette. Most colours were chosen for light
// windows, and are returned unchanged for those.
QColor readable_color(const QColor &color, const QPalette &palette);

// Like readable_color(), for rich text and style sheets. Returns the colour's name, or the code of another tone.
QString readable_name(const QString &color, const QPalette &palette = QGuiApplication::palette());
