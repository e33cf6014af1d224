#include "settings_group.h"

#include <QBoxLayout>

namespace {

// The control as one of the three kinds that there are.
template <class F> auto visit_control(QWidget *widget, F f) {
    if (auto *combo = qobject_cast<QComboBox *>(widget))
        return f(combo);
    if (auto *spin = qobject_cast<QSpinBox *>(widget))
        return f(spin);
    return f(static_cast<QCheckBox *>(widget));
}

struct ReadControl {
    qint64 operator()(QComboBox *combo) const { return combo->currentData().toLongLong(); }
    qint64 operator()(QSpinBox *spin) const { return spin->value(); }
    qint64 operator()(QCheckBox *check) const { return check->isChecked(); }
};

} // namespace

SettingsGroup::SettingsGroup(PluginBase &tab, QBoxLayout *row, std::vector<Control> controls,
                             std::function<Values()> read, std::function<void(const Values &)> write,
                             SettingsOptions options)
    : QObject(&tab),
      tab_(tab),
      controls_(std::move(controls)),
      read_(std::move(read)),
      write_(std::move(write)),
      options_(std::move(options)) {
    const auto changed = [this] { this->write(); };
    for (const Control &control : controls_) {
        add_control(row, control);
        if (auto *combo = qobject_cast<QComboBox *>(control.widget))
            connect(combo, qOverload<int>(&QComboBox::currentIndexChanged), this, changed);
        else if (auto *spin = qobject_cast<QSpinBox *>(control.widget))
            connect(spin, &QSpinBox::editingFinished, this, changed);
        else
            connect(static_cast<QCheckBox *>(control.widget), &QCheckBox::toggled, this, changed);
    }
    connect(&tab, &PluginBase::started, this, [this] { this->read(); });
}

SettingsGroup::Values SettingsGroup::values() const {
    Values values;
    for (const Control &control : controls_)
        values.push_back(visit_control(control.widget, ReadControl{}));
    return values;
}

void SettingsGroup::read() {
    tab_.queue(read_, [this](const Values &values) {
        const auto fill_control = [&](size_t i) {
            visit_control(controls_[i].widget, [&](auto *control) { fill(control, values.at(i), options_.echo); });
        };
        for (size_t i : options_.fill_order)
            fill_control(i);
        for (size_t i = 0; options_.fill_order.empty() && i < controls_.size(); ++i)
            fill_control(i);
    });
}

void SettingsGroup::write() {
    if (options_.in_background)
        tab_.queue([write = write_, values = values()] { write(values); });
    else
        tab_.guarded([this] { write_(values()); }, options_.on_failure)();
}

void add_control(QBoxLayout *row, const SettingsGroup::Control &control) {
    if (row->count() > 0)
        row->addStretch();
    if (!control.label.isEmpty()) {
        auto *label = named(new QLabel(control.label), control.label);
        label->setBuddy(control.widget);
        row->addWidget(label);
    }
    row->addWidget(control.widget);
}

SettingsGroup::Control choice(const QString &label, const std::vector<std::pair<QString, int>> &items) {
    auto *combo = named(new QComboBox, label);
    for (const auto &[text, value] : items)
        combo->addItem(text, value);
    return {label, combo};
}

SettingsGroup::Control choice(const QString &label, const QStringList &items, int first) {
    std::vector<std::pair<QString, int>> numbered;
    for (const QString &item : items)
        numbered.emplace_back(item, first++);
    return choice(label, numbered);
}

SettingsGroup::Control number(const QString &label, const NumberRange &range) {
    auto *spin = named(new QSpinBox, label);
    spin->setRange(range.minimum, range.maximum);
    spin->setValue(range.initial);
    spin->setSuffix(range.suffix);
    return {label, spin};
}

SettingsGroup::Control flag(const QString &label) {
    return {{}, named(new QCheckBox(label), label)};
}
