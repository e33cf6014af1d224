#pragma once

#include <QCheckBox>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QFormLayout>
#include <QSlider>
#include <QSpinBox>

// Whether filling a control from the device runs its change handler, which writes the value back.
enum class Echo { silent, on_change };

// Selects the item whose data is the value. A value that the control can't show writes nothing: a combo box then
// selects nothing, a spin box or slider goes to its nearest value.
void fill(QComboBox *combo, qint64 data, Echo echo);
void fill(QSpinBox *spin, qint64 value, Echo echo);
void fill(QDoubleSpinBox *spin, double value, Echo echo);
void fill(QSlider *slider, qint64 value, Echo echo);
void fill(QAbstractButton *check, bool checked, Echo echo);

// "combo_wire_type" for a combo box and "Wire Type:".
QString control_name(const QWidget *widget, const QString &text);

// Names a widget by its kind and by what a user reads there: combo_, check_, spin_, edit_, button_, label_, tree_ ...
template <class W> W *named(W *widget, const QString &text) {
    widget->setObjectName(control_name(widget, text));
    return widget;
}

// Adds a label and its control. Both are named by the label, a button with a text of its own by that; a name that the
// control already has holds. A widget without a layout becomes a form. A control made of several widgets names them
// in its set_label.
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
