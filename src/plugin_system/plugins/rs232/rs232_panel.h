#pragma once

#include "bindings/quorblet_rs232_v2.h"
#include "plugin_system/parts/control_rows.h"
#include "plugin_system/parts/serial_line.h"

// A console, and below it rows for the configuration of the line and its errors, as both generations show them.
class RS232Panel : public ControlRows {
public:
    // Also says all that the first generation can be set to.
    using Configuration = QuorbletRS232V2::Configuration;

    RS232Panel(PluginBase &tab, const SerialConsole::Options &options, const SerialOutput &output,
               const CallbackSwitch &read_callback);

    SerialConsole *console() const { return console_; }
    SettingsGroup<Configuration> *add_configuration(const Access<Configuration> &access, const ValueControl &baudrate,
                                                    const QStringList &parities);
    ErrorCounter *add_counter(const QString &label);

private:
    RS232Panel(PluginBase &tab, SerialConsole *console);

    SerialConsole *const console_;
};
