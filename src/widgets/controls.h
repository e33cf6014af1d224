#pragma once

#include <QCheckBox>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QFormLayout>
#include <QSlider>
#include <QSpinBox>

// Whether fill() triggers the control's change handler, which writes the value back to the device.
enum class Echo { silent, on_change };

// Show a value from the device. A combo box selects the item with this data. A value that the control can't show is
// never written back: a combo box then selects nothing, a spin box or slider shows the nearest value.
void fill(QComboBox *combo, qint64 data, Echo echo);
void fill(QSpinBox *spin, qint64 value, Echo echo);
void fill(QDoubleSpinBox *spin, double value, Echo echo);
void fill(QSlider *slider, qint64 value, Echo echo);
void fill(QAbstractButton *check, bool checked, Echo echo);

// Returns "combo_wire_type" for a combo box and the text "Wire Type:".
QString control_name(const QWidget *widget, const QString &text);

// Sets the object name from the widget's type and the text. Prefixes: combo_, check_, spin_, edit_, button_, label_ ...
// For screen readers, the text also becomes the name of fields, sliders and lists, which have no text of their own.
void name_widget(QWidget *widget, const QString &text);
template <class W> W *named(W *widget, const QString &text) {
    name_widget(widget, text);
    return widget;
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
