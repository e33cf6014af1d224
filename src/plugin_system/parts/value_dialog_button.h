#pragma once

#include <QLabel>
#include <QToolButton>

#include "plugin_system/parts/access.h"
#include "plugin_system/plugin_base.h"

// Shows a value of a device, and a "..." button that asks for a new one. The tab updates the shown value:
//
//     auto *voltage = add_row(form, "Output Voltage:",
//                             new ValueDialogButton(tab, "5.0V", {"Choose Output Voltage in mV:", 2000, 9000},
//                                                   access(device, &Dev::get_output_voltage,
//                                                   &Dev::set_output_voltage)));
//     tab.poll([device] { return device.get_output_voltage(); },
//              [voltage](int millivolts) { voltage->value()->setText(supply_text(millivolts, 'V')); }, 1000);
class ValueDialogButton : public QWidget {
public:
    struct Dialog {
        QString label;
        int minimum, maximum;
        int step = 100;
        QString title = {}; // empty for the program's name
    };

    ValueDialogButton(PluginBase &tab, const QString &initial_text, const Dialog &dialog,
                      const Access<uint16_t> &access);

    QLabel *value() const { return value_; }
    void set_label(const QString &text); // names the button: button_output_voltage

private:
    void ask();

    PluginBase &tab_;
    const Dialog dialog_;
    const Access<uint16_t> access_;
    QLabel *value_;
    QToolButton *button_;
};
