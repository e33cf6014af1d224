#pragma once

#include <string>

// A pseudo-terminal in place of a serial port. Whoever plays the device reads and writes its far end, and closes that
// to pull the cable.
class PseudoSerialPort {
public:
    PseudoSerialPort();
    ~PseudoSerialPort();
    PseudoSerialPort(const PseudoSerialPort &) = delete;
    PseudoSerialPort &operator=(const PseudoSerialPort &) = delete;

    const std::string &path() const { return path_; } // "/dev/pts/7"
    int far_end() const { return far_end_; }

private:
    int far_end_, near_end_; // the near end is held open, so that the device stays when its client goes
    std::string path_;
};
