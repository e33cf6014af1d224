#include "settings_group.h"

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
    std::optional<qint64> operator()(const QComboBox *combo) const {
        if (combo->currentIndex() < 0)
            return {};
        return combo->currentData().toLongLong();
    }
    std::optional<qint64> operator()(const QSpinBox *spin) const { return spin->value(); }
    std::optional<qint64> operator()(const QCheckBox *check) const { return check->isChecked(); }
};

} // namespace

std::optional<qint64> Control::value() const {
    return visit_control(widget, ReadControl{});
}

Control choice_of_values(const QString &label, const std::vector<std::pair<QString, int>> &items) {
    auto *combo = new QComboBox;
    for (const auto &[text, value] : items)
        combo->addItem(text, value);
    return {label, combo};
}

Control choice(const QString &label, const QStringList &items, int first) {
    std::vector<std::pair<QString, int>> numbered;
    for (const QString &item : items)
        numbered.emplace_back(item, first++);
    return choice_of_values(label, numbered);
}

Control number(const QString &label, const NumberRange &range) {
    auto *spin = new QSpinBox;
    spin->setRange(range.minimum, range.maximum);
    spin->setValue(range.initial);
    spin->setSuffix(range.suffix);
    return {label, spin};
}

Control flag(const QString &text) {
    return {{}, named(new QCheckBox(text), text)};
}

SettingsGroup::SettingsGroup(PluginBase &tab, std::vector<Control> controls, std::function<Values()> read,
                             std::function<void(const Values &)> write, SettingsOptions options)
    : QObject(&tab),
      tab_(tab),
      controls_(std::move(controls)),
      read_(std::move(read)),
      write_(std::move(write)),
      options_(std::move(options)),
      reported_(controls_.size()) {
    const auto changed = [this] { this->write(); };
    for (const Control &control : controls_) {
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
    for (size_t i = 0; i < controls_.size(); ++i)
        values.push_back(controls_[i].value().value_or(reported_[i]));
    return values;
}

void SettingsGroup::read() {
    tab_.queue(read_, [this](const Values &values) {
        reported_ = values;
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
