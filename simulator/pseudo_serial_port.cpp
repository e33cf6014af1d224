#include "simulator/pseudo_serial_port.h"

#include <cerrno>
#include <system_error>

#include <pty.h>
#include <unistd.h>

PseudoSerialPort::PseudoSerialPort() {
    if (openpty(&far_end_, &near_end_, nullptr, nullptr, nullptr) != 0)
        throw std::system_error(errno, std::generic_category(), "No pseudo-terminal");
    termios settings;
    tcgetattr(near_end_, &settings);
    cfmakeraw(&settings);
    tcsetattr(near_end_, TCSANOW, &settings);
    path_ = ttyname(near_end_);
}

PseudoSerialPort::~PseudoSerialPort() {
    ::close(near_end_);
}
