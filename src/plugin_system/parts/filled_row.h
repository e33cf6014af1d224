#pragma once

#include <QLineEdit>

#include "plugin_system/parts/control_rows.h"

// Adds a row without gaps. The widgets share the width, or an expanding one takes the remaining space.
inline void add_filled_row(ControlRows &rows, const QList<QWidget *> &widgets) {
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    for (QWidget *widget : widgets)
        layout->addWidget(widget);
    rows.add_row(row);
}

// Adds a text field and the button that sends its text to the device.
inline void add_text_row(ControlRows &rows, QLineEdit *text, QWidget *send) {
    auto *label = new QLabel("Text:");
    label->setBuddy(named(text, "Text:"));
    add_filled_row(rows, {label, text, send});
}
