#pragma once

#include <limits>

#include "plugin_system/control_rows.h"

// How long an input must keep its level before the device tells of a change.
template <class Dev>
void add_debounce_row(ControlRows &panel, const Dev &device, const QString &save_text, OnFailure on_failure) {
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->addStretch();
    auto *period =
        new SettingsGroup<uint32_t>(panel.tab, access(device, &Dev::get_debounce_period, &Dev::set_debounce_period),
                                    [layout](const QString &text, QWidget *control, const QString &) {
                                        auto *label = new QLabel(text);
                                        label->setBuddy(control);
                                        layout->addWidget(label);
                                        layout->addWidget(named(control, text));
                                    },
                                    {.on_failure = on_failure, .when = WriteWhen::saved});
    auto *control = new DecimalSpinBox({0, std::numeric_limits<uint32_t>::max(), 0, 1, {}}, 1);
    control->setValue(100);
    period->add("Debounce Period [ms]:", control);
    layout->addWidget(period->save_button(save_text));
    layout->addStretch();
    panel.add_row(row);
}
