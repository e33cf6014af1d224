#pragma once

#include <string>

// A pseudo-terminal that stands in for a serial port. The simulated device owns the far end: it reads and writes it,
// and closes it to simulate an unplugged cable.
class PseudoSerialPort {
public:
    PseudoSerialPort();
    ~PseudoSerialPort();
    PseudoSerialPort(const PseudoSerialPort &) = delete;
    PseudoSerialPort &operator=(const PseudoSerialPort &) = delete;

    const std::string &path() const { return path_; } // "/dev/pts/7"
    int far_end() const { return far_end_; }

private:
    int far_end_, near_end_; // the near end is kept open, so that the port outlives its client
    std::string path_;
};
