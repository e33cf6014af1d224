#pragma once

#include <functional>
#include <vector>

#include <QString>

#include "plugin_system/parts/callback_switch.h"
#include "widgets/error_counter.h"
#include "widgets/serial_console.h"

// What tabs of serial modules have in common.

// How a module sends.
struct SerialOutput {
    QString title;                                          // of message boxes
    int max_bytes;                                          // of a line
    std::function<size_t(const std::vector<char> &)> write; // may take less than it gets; returns how much it took
};

// Sends what the user has entered in the console. What can't be sent goes back there, and the user hears why.
void send_line(PluginBase &tab, SerialConsole *console, const SerialOutput &output, const QString &input,
               const QByteArray &line);

// Shows what a module receives, in chunks of any length. Those that got lost on their way count.
template <class Dev>
void show_received(PluginBase &tab, const Dev &device, SerialConsole *console, ErrorCounter *stream_errors) {
    tab.on_callback(device.CALLBACK_READ, [=](const auto &text) {
        if (text)
            console->append({text->data(), int(text->size())});
        else
            stream_errors->increase();
    });
}

template <class Dev> CallbackSwitch read_callback(const Dev &device) {
    return {[=] { return device.is_read_callback_enabled(); }, [=] { device.enable_read_callback(); },
            [=] { device.disable_read_callback(); }};
}
