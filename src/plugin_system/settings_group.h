#pragma once

#include <optional>
#include <utility>
#include <vector>

#include <QPushButton>

#include "plugin_system/plugin_base.h"
#include "widgets/controls.h"

// A widget for one value, and the text before it.
struct Control {
    QString label; // empty if the widget says itself what it is
    QWidget *widget;

    // Of a combo box, spin box or check box. None if nothing is selected.
    std::optional<qint64> value() const;
};

// A combo box whose items stand for the device's values first, first + 1 and so on.
Control choice(const QString &label, const QStringList &items, int first = 0);
// The same for other values.
Control choice_of_values(const QString &label, const std::vector<std::pair<QString, int>> &items);

struct NumberRange {
    int minimum, maximum, initial;
    QString suffix;
};

// A spin box. It writes when editing is finished, not at every digit.
Control number(const QString &label, const NumberRange &range);

// A check box.
Control flag(const QString &text);

template <class F> Control button(const QString &text, F on_click) {
    auto *button = named(new QPushButton(text), text);
    QObject::connect(button, &QPushButton::clicked, button, std::move(on_click));
    return {{}, button};
}

struct SettingsOptions {
    Echo echo = Echo::silent; // whether filling writes back, once for every control that changes
    OnFailure on_failure = OnFailure::report;
    bool in_background = false; // for calls that wait for the device; a failure then counts
    std::vector<size_t> fill_order;
};

// Controls whose values a device takes in one call:
//
//     SettingsGroup(tab, {choice("Full Scale:", {"2 g", "4 g", "8 g"}), choice("Data Rate:", {"50 Hz", "100 Hz"})},
//                   [device] { const auto c = device.get_configuration(); return Values{c.full_scale, c.data_rate}; },
//                   [device](const Values &v) { device.set_configuration(v[1], v[0]); }, {.echo = Echo::on_change});
//
// They are filled from the device when the tab starts. Every change writes all of them as they stand at that moment.
class SettingsGroup : public QObject {
public:
    using Values = std::vector<qint64>; // in the order of the controls

    SettingsGroup(PluginBase &tab, std::vector<Control> controls, std::function<Values()> read,
                  std::function<void(const Values &)> write, SettingsOptions options = {});

    // A combo box that can't show what the device reported stands for just that.
    Values values() const;
    void read(); // fills the controls from the device

private:
    void write();

    PluginBase &tab_;
    const std::vector<Control> controls_;
    const std::function<Values()> read_;
    const std::function<void(const Values &)> write_;
    const SettingsOptions options_;
    Values reported_; // by the device
};

using Values = SettingsGroup::Values;
