#pragma once

#include <functional>
#include <memory>
#include <stop_token>

#include "core/failure.h"
#include "oxa/console/terminal.h"

class QObject;

namespace oxa {

// A terminal on a serial port, which is closed when the session is destroyed. A job opens, serves and closes the port,
// since each of these may take seconds if the device at the other end hangs. GUI thread only.
class SerialSession {
public:
    static constexpr int COLUMNS = 80, ROWS = 24;

    // Both callbacks run only while context exists: on_change when the screen changes, but only once until the next
    // dump(), and on_error if the port can't be opened (SerialPortError).
    SerialSession(const QString &port, QObject *context, std::function<void()> on_change,
                  std::function<void(const Failure &)> on_error);
    ~SerialSession();

    void write(const QString &keys); // in the format of Terminal::pipe()
    Terminal::Dump dump();

private:
    class Line;

    const std::shared_ptr<Line> line_;
    std::stop_source job_;
};

} // namespace oxa
