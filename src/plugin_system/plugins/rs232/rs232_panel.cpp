#include "plugin_system/plugins/rs232/rs232_panel.h"

static QLayout *layout_of(QWidget *widget) {
    auto *layout = new QVBoxLayout;
    layout->addWidget(widget);
    return layout;
}

RS232Panel::RS232Panel(PluginBase &tab, SerialConsole *console)
    : ControlRows(tab, layout_of(console)), console_(console) {}

RS232Panel::RS232Panel(PluginBase &tab, const SerialConsole::Options &options, const SerialOutput &output,
                       const CallbackSwitch &read_callback)
    : RS232Panel(tab, new SerialConsole(options)) {
    connect(console_, &SerialConsole::entered, &tab, [=, this, &tab](const QString &input, const QByteArray &line) {
        send_line(tab, console_, output, input, line);
    });
    enable_while_running(tab, read_callback);
}

SettingsGroup<RS232Panel::Configuration> *RS232Panel::add_configuration(const Access<Configuration> &access,
                                                                        const ValueControl &baudrate,
                                                                        const QStringList &parities) {
    auto *configuration = add_settings(access, {.when = WriteWhen::saved});
    configuration->add("Baudrate:", &Configuration::baudrate, baudrate)
        ->add("Parity:", &Configuration::parity, choice(parities))
        ->add("Stop Bits:", &Configuration::stopbits, number(1, 2, 1))
        ->add("Word Length:", &Configuration::wordlength, number(5, 8, 8));
    next_control_row();
    configuration->add("Flow Control:", &Configuration::flowcontrol,
                       choice({"Off", "Software (XON/XOFF)", "Hardware (RTS/CTS)"}));
    add_control(configuration->save_button("Save Configuration"));
    next_control_row();
    return configuration;
}

ErrorCounter *RS232Panel::add_counter(const QString &label) {
    auto *counter = new ErrorCounter;
    add_control({label, counter});
    return counter;
}
