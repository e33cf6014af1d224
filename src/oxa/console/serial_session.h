#pragma once

#include <functional>
#include <memory>
#include <stop_token>

#include "core/failure.h"
#include "oxa/console/terminal.h"

class QObject;

namespace oxa {

// A terminal at a serial port, for as long as this lives. The port is opened, served and closed in a job: each of these
// may take seconds when the device at the other end hangs. Belongs to the GUI thread.
class SerialSession {
public:
    static constexpr int COLUMNS = 80, ROWS = 24;

    // While context lives, on_change runs once after each dump() as soon as the screen has changed, and on_error if the
    // port can't be opened (SerialPortError).
    SerialSession(const QString &port, QObject *context, std::function<void()> on_change,
                  std::function<void(const Failure &)> on_error);
    ~SerialSession();

    void write(const QString &keys); // as Terminal::pipe() takes them
    Terminal::Dump dump();

private:
    class Line;

    const std::shared_ptr<Line> line_;
    std::stop_source job_;
};

} // namespace oxa
