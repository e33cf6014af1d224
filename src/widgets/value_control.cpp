#include "widgets/value_control.h"

#include <QRegularExpression>
#include <QSet>

#include "core/numbers.h"
#include "widgets/controls.h"

namespace {

template <class... F> struct Visitor : F... {
    using F::operator()...;
};

} // namespace

DecimalSpinBox::DecimalSpinBox(const Range &range, int divisor, QWidget *parent)
    : QDoubleSpinBox(parent), divisor_(divisor) {
    setDecimals(range.decimals);
    setRange(range.minimum, range.maximum);
    setSingleStep(range.step);
    setSuffix(range.suffix);
}

qint64 DecimalSpinBox::device_value() const {
    return round_half_even(value() * divisor_);
}

void DecimalSpinBox::set_device_value(qint64 value) {
    setValue(double(value) / divisor_);
}

// Accepts "1.25" and "1,25" in every language; Qt would drop the separator that the locale doesn't use. A single
// separator is always the decimal one, so "1,250" is 1.25, and is shown with the locale's separator at once. If there
// are two with three digits between them, the first one separates thousands, as in "1.250,5" and "1,250.5". "1.250.000"
// is rejected. In integers, every separator has to separate thousands, so "1.5" is rejected.
QValidator::State DecimalSpinBox::validate(QString &text, int &position) const {
    const auto pattern = [](const char *text) {
        return QRegularExpression(text, QRegularExpression::UseUnicodePropertiesOption);
    };
    static const QRegularExpression SEPARATOR = pattern("[.,\\x{066B}]"); // the last one is the Arabic one
    static const QRegularExpression THOUSANDS = pattern("([.,\\x{066B}])(?=\\d{3}(?!\\1\\d)[.,\\x{066B}])");
    static const QRegularExpression WHOLE_THOUSANDS = pattern("[.,\\x{066B}](?=(\\d{3})?(?!\\d))");

    const int characters_behind = text.size() - position;
    if (decimals() > 0)
        text.remove(THOUSANDS).replace(SEPARATOR, locale().decimalPoint());
    else if (text.remove(WHOLE_THOUSANDS).contains(SEPARATOR))
        return QValidator::Invalid;
    position = text.size() - characters_behind;
    return QDoubleSpinBox::validate(text, position);
}

QComboBox *choice(const QStringList &items, int first) {
    auto *combo = new QComboBox;
    for (const QString &item : items)
        combo->addItem(item, first++);
    return combo;
}

QComboBox *choice_of_values(const std::vector<std::pair<QString, int>> &items) {
    auto *combo = new QComboBox;
    for (const auto &[text, value] : items)
        combo->addItem(text, value);
    return combo;
}

QSpinBox *number(int minimum, int maximum, int initial, const QString &suffix) {
    auto *spin = new QSpinBox;
    spin->setRange(minimum, maximum);
    spin->setValue(initial);
    spin->setSuffix(suffix);
    return spin;
}

QCheckBox *flag(const QString &text) {
    return named(new QCheckBox(text));
}

std::optional<qint64> get_value(const ValueControl &control) {
    using Value = std::optional<qint64>;
    return std::visit(
        Visitor{
            [](const QComboBox *combo) {
                return combo->currentIndex() < 0 ? Value() : combo->currentData().toLongLong();
            },
            [](const QSpinBox *spin) { return Value(spin->value()); },
            [](const DecimalSpinBox *spin) { return Value(spin->device_value()); },
            [](const SliderSpin *control) { return Value(control->value()); },
            [](const QAbstractButton *button) { return Value(button->isChecked()); },
            [](const QButtonGroup *group) { return group->checkedButton() ? group->checkedId() : Value(); },
        },
        control);
}

void set_value(const ValueControl &control, qint64 value) {
    const auto nearest = [value](const auto *ranged) {
        return int(std::clamp<qint64>(value, ranged->minimum(), ranged->maximum()));
    };
    std::visit(Visitor{
                   [&](QComboBox *combo) { combo->setCurrentIndex(combo->findData(value)); },
                   [&](QSpinBox *spin) { spin->setValue(nearest(spin)); },
                   [&](DecimalSpinBox *spin) { spin->set_device_value(value); },
                   [&](SliderSpin *control) {
                       control->slider()->setValue(nearest(control->slider()));
                       control->spin()->setValue(control->slider()->value()); // differs while the user is typing
                   },
                   [&](QAbstractButton *button) { button->setChecked(value != 0); },
                   [&](QButtonGroup *group) {
                       if (QAbstractButton *button = group->button(int(value)))
                           return button->setChecked(true);
                       const bool exclusive = group->exclusive();
                       group->setExclusive(false);
                       if (QAbstractButton *button = group->checkedButton())
                           button->setChecked(false);
                       group->setExclusive(exclusive);
                   },
               },
               control);
}

QWidget *widget_of(const ValueControl &control) {
    return std::visit(Visitor{
                          [](QWidget *widget) { return widget; },
                          [](QButtonGroup *group) { return group->buttons().value(0)->parentWidget(); },
                      },
                      control);
}

void on_change(const ValueControl &control, Report report, QObject *context, const std::function<void()> &f) {
    const auto follow_spin = [&]<class Spin, class Value>(Spin *spin, void (Spin::*changed)(Value)) {
        if (report == Report::each_step)
            QObject::connect(spin, changed, context, f);
        else
            QObject::connect(spin, &QAbstractSpinBox::editingFinished, context, f);
    };
    std::visit(Visitor{
                   [&](QComboBox *combo) {
                       QObject::connect(combo, qOverload<int>(&QComboBox::currentIndexChanged), context, f);
                   },
                   [&](QSpinBox *spin) { follow_spin(spin, qOverload<int>(&QSpinBox::valueChanged)); },
                   [&](DecimalSpinBox *spin) {
                       follow_spin(static_cast<QDoubleSpinBox *>(spin),
                                   qOverload<double>(&QDoubleSpinBox::valueChanged));
                   },
                   [&](SliderSpin *control) { QObject::connect(control, &SliderSpin::value_changed, context, f); },
                   [&](QAbstractButton *button) { QObject::connect(button, &QAbstractButton::toggled, context, f); },
                   [&](QButtonGroup *group) {
                       QObject::connect(group, &QButtonGroup::idToggled, context, [f](int, bool checked) {
                           if (checked)
                               f();
                       });
                   },
               },
               control);
}

void forbid(QWidget *widget, const void *by, bool forbidden) {
    static const char *const PROPERTY = "forbidden_by";
    auto everybody = widget->property(PROPERTY).value<QSet<quintptr>>();
    if (forbidden)
        everybody.insert(quintptr(by));
    else
        everybody.remove(quintptr(by));
    widget->setProperty(PROPERTY, QVariant::fromValue(everybody));
    widget->setEnabled(everybody.isEmpty());
}
