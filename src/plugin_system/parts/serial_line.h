#pragma once

#include <functional>
#include <vector>

#include <QString>

#include "plugin_system/parts/callback_switch.h"
#include "widgets/error_counter.h"
#include "widgets/serial_console.h"

// Shared by the tabs of serial modules.

struct SerialOutput {
    QString title;                                          // of message boxes
    int max_bytes;                                          // per line
    std::function<size_t(const std::vector<char> &)> write; // may write only a part; returns its length
};

// Sends a line from the console. If that fails, the input is put back and the user is told the reason.
void send_line(PluginBase &tab, SerialConsole *console, const SerialOutput &output, const QString &input,
               const QByteArray &line);

// Shows the data that a module receives, in chunks of any length. Lost chunks are counted.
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
