#pragma once

#include "core/numbers.h"
#include "plugin_system/parts/once_message.h"
#include "plugin_system/plugin_base.h"

// Formats voltages in mV and currents in mA for motor tabs: "12V", "12.3V", "0.8A".
inline QString supply_text(int thousandths, QChar unit) {
    QString text = fixed(thousandths / 1000.0, 1);
    if (text.endsWith(".0"))
        text.chop(2);
    return text + unit;
}

// Each device kind has its own message type, which the user can turn off.
inline void report_under_voltage(PluginBase &tab, const Callback<uint16_t> &callback, OnceMessage *message,
                                 const QString &type, const QLabel *minimum_voltage) {
    tab.on_callback(callback, [=](int voltage) {
        message->report("Under Voltage",
                        QString("Under Voltage: Output Voltage of %1 is below minimum voltage of %2")
                            .arg(supply_text(voltage, 'V'), minimum_voltage->text()),
                        type);
    });
}
