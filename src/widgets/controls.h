#pragma once

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QSlider>
#include <QSpinBox>

// Show a value without emitting the control's signals. A combo box selects the item with this data, or nothing if there
// is none. A spin box or slider shows the nearest value in its range.
void fill(QComboBox *combo, qint64 data);
void fill(QSpinBox *spin, qint64 value);
void fill(QSlider *slider, qint64 value);
void fill(QAbstractButton *check, bool checked);

// Ignores the second half of a double click. For a button that would undo the first half, take a further step, or hit
// the next entry of a list.
void ignore_double_clicks(QAbstractButton *button);

// For a button that is disabled for a while: its window keeps the focus for it. Otherwise, "Close" or another button
// would get the focus, and the next key press.
void enable_keeping_focus(QAbstractButton *button, bool enabled);

// Returns "combo_wire_type" for a combo box and the text "Wire Type:".
QString control_name(const QWidget *widget, const QString &text);

// Sets the object name from the widget's type and the text. Prefixes: combo_, check_, spin_, edit_, button_, label_ ...
// For screen readers, the text also becomes the name of fields, sliders and lists, which have no text of their own.
void name_widget(QWidget *widget, const QString &text);
template <class W> W *named(W *widget, const QString &text) {
    name_widget(widget, text);
    return widget;
}
// Names a button after its own text.
template <class W> W *named(W *button) {
    return named(button, button->text());
}

// Adds a label and its control, and names both after the label. A button with a text is named after that instead, and a
// control that already has a name keeps it. A widget without a layout gets a form layout. Controls that consist of
// several widgets name them in set_label().
void add_form_row(QFormLayout *form, const QString &label, QWidget *control);
QFormLayout *form_layout(QWidget *form);

template <class W> W *add_row(QFormLayout *form, const QString &label, W *control) {
    add_form_row(form, label, control);
    if constexpr (requires { control->set_label(label); })
        control->set_label(label);
    return control;
}

template <class W> W *add_row(QWidget *form, const QString &label, W *control) {
    return add_row(form_layout(form), label, control);
}

// Shows or hides a control together with its label.
void show_row(QWidget *control, bool shown);
