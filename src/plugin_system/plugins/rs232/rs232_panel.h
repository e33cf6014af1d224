#pragma once

#include "bindings/quorblet_rs232_v2.h"
#include "plugin_system/parts/control_rows.h"
#include "plugin_system/parts/serial_line.h"

// The tab of both generations: a console, and below it rows for the line's configuration and error counters.
class RS232Panel : public ControlRows {
public:
    // Also holds the settings of the first generation.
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
