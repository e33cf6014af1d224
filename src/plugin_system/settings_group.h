#pragma once

#include <initializer_list>
#include <utility>
#include <vector>

#include "plugin_system/plugin_base.h"
#include "widgets/controls.h"

struct SettingsOptions {
    Echo echo = Echo::silent; // whether filling writes back, once for every control that changes
    OnFailure on_failure = OnFailure::report;
    bool in_background = false; // for calls that wait for the device; a failure then counts
    std::vector<size_t> fill_order;
};

// Controls whose values a device takes in one call, in a row:
//
//     SettingsGroup(tab, row, {choice("Full Scale:", {"2 g", "4 g", "8 g"}), choice("Data Rate:", {"50 Hz", "100
//     Hz"})},
//                   [device] { const auto c = device.get_configuration(); return Values{c.full_scale, c.data_rate}; },
//                   [device](const Values &v) { device.set_configuration(v[1], v[0]); }, {.echo = Echo::on_change});
//
// They are filled from the device when the tab starts. Every change writes all of them as they stand at that moment.
class SettingsGroup : public QObject {
public:
    using Values = std::vector<qint64>; // in the order of the controls

    // One control and its label.
    struct Control {
        QString label;
        QWidget *widget;
    };

    SettingsGroup(PluginBase &tab, QBoxLayout *row, std::vector<Control> controls, std::function<Values()> read,
                  std::function<void(const Values &)> write, SettingsOptions options = {});

    Values values() const;
    void read(); // fills the controls from the device

private:
    void write();

    PluginBase &tab_;
    const std::vector<Control> controls_;
    const std::function<Values()> read_;
    const std::function<void(const Values &)> write_;
    const SettingsOptions options_;
};

using Values = SettingsGroup::Values;

// Adds "label control stretch" to a row of controls.
void add_control(QBoxLayout *row, const SettingsGroup::Control &control);

// A combo box whose items stand for the device's values first, first + 1 and so on, or for the given ones.
SettingsGroup::Control choice(const QString &label, const QStringList &items, int first = 0);
SettingsGroup::Control choice(const QString &label, const std::vector<std::pair<QString, int>> &items);

struct NumberRange {
    int minimum, maximum, initial;
    QString suffix;
};

// A spin box. It writes when editing is finished, not at every digit.
SettingsGroup::Control number(const QString &label, const NumberRange &range);

// A check box.
SettingsGroup::Control flag(const QString &label);
