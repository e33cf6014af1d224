#pragma once

#include <limits>

#include "plugin_system/parts/centered_row.h"

// Adds the setting for the time that an input must keep its level before the device reports a change.
template <class Dev>
void add_debounce_row(ControlRows &panel, const Dev &device, const QString &save_text, OnFailure on_failure) {
    auto *row = new CenteredRow(panel);
    auto *period = new SettingsGroup<uint32_t>(
        panel.tab, access(device, &Dev::get_debounce_period, &Dev::set_debounce_period),
        [row](const QString &label, QWidget *control, const QString &) { row->add(label, named(control, label)); },
        {.on_failure = on_failure, .when = WriteWhen::saved});
    auto *control = new DecimalSpinBox({0, std::numeric_limits<uint32_t>::max(), 0, 1, {}}, 1);
    control->setValue(100);
    period->add("Debounce Period [ms]:", control);
    row->add(period->save_button(save_text));
}
