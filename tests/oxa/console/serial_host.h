#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include <fcntl.h>
#include <unistd.h>

#include <QtTest>

#include "simulator/pseudo_serial_port.h"
#include "tests/support/soon.h"

// The computer at the other end of a serial port, played by the test.
class SerialHost {
public:
    SerialHost() { fcntl(port_.far_end(), F_SETFL, O_NONBLOCK); }
    ~SerialHost() { unplug(); }

    QString port() const { return QString::fromStdString(port_.path()); }

    void print(std::string_view text) {
        (void)soon([&] {
            text.remove_prefix(size_t(std::max<ssize_t>(0, ::write(port_.far_end(), text.data(), text.size()))));
            return text.empty();
        });
    }

    // Returns what has arrived since the last call, up to and including end.
    std::string read_until(const std::string &end) {
        std::string text;
        (void)soon([&] {
            char byte;
            while (!text.ends_with(end) && ::read(port_.far_end(), &byte, 1) == 1)
                text += byte;
            return text.ends_with(end);
        });
        return text;
    }

    void unplug() {
        if (!std::exchange(unplugged_, true))
            ::close(port_.far_end());
    }

private:
    const PseudoSerialPort port_;
    bool unplugged_ = false;
};
