#include "widgets/controls.h"

#include <algorithm>
#include <stdexcept>

#include <QAbstractItemView>
#include <QEvent>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSignalBlocker>
#include <QTextEdit>

namespace {

template <class W> void fill_range(W *control, qint64 value) {
    const QSignalBlocker silence(control);
    control->setValue(int(std::clamp<qint64>(value, control->minimum(), control->maximum())));
}

const char *prefix(const QWidget *widget) {
    const auto is = [widget](const QMetaObject &kind) { return kind.cast(widget) != nullptr; };
    if (is(QComboBox::staticMetaObject))
        return "combo_";
    if (is(QCheckBox::staticMetaObject))
        return "check_";
    if (is(QAbstractSpinBox::staticMetaObject))
        return "spin_";
    if (is(QLineEdit::staticMetaObject) || is(QPlainTextEdit::staticMetaObject) || is(QTextEdit::staticMetaObject))
        return "edit_";
    if (is(QAbstractButton::staticMetaObject))
        return "button_";
    if (is(QLabel::staticMetaObject))
        return "label_";
    if (is(QAbstractItemView::staticMetaObject))
        return "tree_";
    if (is(QAbstractSlider::staticMetaObject))
        return "slider_";
    if (is(QGroupBox::staticMetaObject))
        return "group_";
    return "widget_";
}

class DoubleClickFilter final : public QObject {
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *, QEvent *event) override { return event->type() == QEvent::MouseButtonDblClick; }
};

QString snake_case(const QString &text) {
    QString words;
    for (const QChar c : text) {
        if (c.isLetter() || c.isDigit())
            words += c.toLower();
        else if (c != '&') // marks the letter of the keyboard shortcut
            words += ' ';
    }
    return words.simplified().replace(' ', '_');
}

} // namespace

void ignore_double_clicks(QAbstractButton *button) {
    button->installEventFilter(new DoubleClickFilter(button));
}

void enable_keeping_focus(QAbstractButton *button, bool enabled) {
    QWidget *window = button->window();
    if (!enabled && window->focusWidget() == button)
        window->setFocus();
    button->setEnabled(enabled);
    if (enabled && button->isVisible() && window->focusWidget() == window)
        button->setFocus();
}

void fill(QComboBox *combo, qint64 data) {
    const QSignalBlocker silence(combo);
    combo->setCurrentIndex(combo->findData(data));
}

void fill(QSpinBox *spin, qint64 value) {
    fill_range(spin, value);
}

void fill(QSlider *slider, qint64 value) {
    fill_range(slider, value);
}

void fill(QAbstractButton *check, bool checked) {
    const QSignalBlocker silence(check);
    check->setChecked(checked);
}

QString control_name(const QWidget *widget, const QString &text) {
    return prefix(widget) + snake_case(text);
}

void name_widget(QWidget *widget, const QString &text) {
    static const QStringList WITHOUT_TEXT = {"combo_", "spin_", "edit_", "tree_", "slider_"};
    widget->setObjectName(control_name(widget, text));
    if (WITHOUT_TEXT.contains(prefix(widget)))
        widget->setAccessibleName(QString(text).remove('&')); // marks the letter of the keyboard shortcut
}

void add_form_row(QFormLayout *form, const QString &label, QWidget *control) {
    const auto *button = qobject_cast<QAbstractButton *>(control);
    if (control->objectName().isEmpty())
        named(control, button && !button->text().isEmpty() ? button->text() : label);
    form->addRow(label, control); // makes the control the label's buddy
    // If the control is a QLabel, too, both would get the same name, so only the control has one.
    if (QWidget *caption = form->labelForField(control); caption && !qobject_cast<QLabel *>(control))
        named(caption, label);
}

QFormLayout *form_layout(QWidget *form) {
    if (!form->layout()) {
        auto *layout = new QFormLayout(form);
        layout->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow); // some styles keep combo boxes narrow
        return layout;
    }
    if (auto *layout = qobject_cast<QFormLayout *>(form->layout()))
        return layout;
    throw std::invalid_argument("add_row needs a form layout or a widget without a layout");
}

namespace {

QObject *field_of(const QFormLayout *form, int row) {
    for (const auto role : {QFormLayout::FieldRole, QFormLayout::SpanningRole}) {
        if (QLayoutItem *item = form->itemAt(row, role))
            return item->widget() ? static_cast<QObject *>(item->widget()) : item->layout();
    }
    return nullptr;
}

// Remembers the order of the rows for find_place(). Rows are only added at the end, so their numbers never change.
void number_rows(QFormLayout *form) {
    int count = form->property("rows").toInt();
    for (int row = 0; row < form->rowCount(); ++row) {
        QObject *field = field_of(form, row);
        if (field && !field->property("row").isValid())
            field->setProperty("row", count++);
    }
    form->setProperty("rows", count);
}

int find_place(const QFormLayout *form, int number) {
    int row = 0;
    while (row < form->rowCount() && field_of(form, row) && field_of(form, row)->property("row").toInt() < number)
        ++row;
    return row;
}

} // namespace

// Removes a hidden row from its QFormLayout, which would leave a gap otherwise.
void show_row(QWidget *control, bool shown) {
    control->setVisible(shown);
    QLabel *label = nullptr;
    for (QLabel *candidate : control->parentWidget()->findChildren<QLabel *>()) {
        if (candidate->buddy() == control)
            label = candidate;
    }
    if (label)
        label->setVisible(shown);

    auto *form = qobject_cast<QFormLayout *>(control->parentWidget()->layout());
    if (!form || shown == (form->indexOf(control) >= 0))
        return;
    number_rows(form);
    if (!shown) {
        const QFormLayout::TakeRowResult row = form->takeRow(control);
        delete row.labelItem;
        delete row.fieldItem;
        return;
    }
    form->insertRow(find_place(form, control->property("row").toInt()), label, control);
}
