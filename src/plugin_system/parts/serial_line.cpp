#include "plugin_system/parts/serial_line.h"

#include "plugin_system/messages.h"

// Consecutive attempts in which the module takes no byte.
constexpr int MAX_ATTEMPTS = 100;

static bool write_all(const SerialOutput &output, std::vector<char> rest) {
    for (int attempts = 0; !rest.empty();) {
        const size_t taken = std::min(output.write(rest), rest.size());
        rest.erase(rest.begin(), rest.begin() + ptrdiff_t(taken));
        attempts = taken > 0 ? 0 : attempts + 1;
        if (attempts == MAX_ATTEMPTS)
            return false;
    }
    return true;
}

void send_line(PluginBase &tab, SerialConsole *console, const SerialOutput &output, const QString &input,
               const QByteArray &line) {
    if (line.size() > output.max_bytes) {
        console->put_back(input);
        show_error(output.title,
                   QString("Input length was too long. Maybe you tried to send to many non-ASCII characters?\n"
                           "(Got %1 bytes, but only %2 are allowed)")
                       .arg(line.size())
                       .arg(output.max_bytes));
        return;
    }
    tab.queue_for(
        console, [output, line] { return write_all(output, {line.begin(), line.end()}); },
        [=](bool written) {
            if (written)
                return console->sent(input);
            console->put_back(input);
            show_error(output.title,
                       QString("Could not write line. Made no progress after %1 attempts.").arg(MAX_ATTEMPTS));
        },
        OnFailure::report, [=] { console->put_back(input); });
}
