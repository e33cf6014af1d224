#pragma once

#include <QLineEdit>

#include "plugin_system/parts/control_rows.h"

// A row without gaps: its controls share the width, or the one that wants it takes what the others leave.
inline void add_filled_row(ControlRows &rows, const QList<QWidget *> &widgets) {
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    for (QWidget *widget : widgets)
        layout->addWidget(widget);
    rows.add_row(row);
}

// A line of text for the device, and the button that sends it.
inline void add_text_row(ControlRows &rows, QLineEdit *text, const Control &send) {
    auto *label = new QLabel("Text:");
    label->setBuddy(named(text, "Text:"));
    add_filled_row(rows, {label, text, send.widget});
}
