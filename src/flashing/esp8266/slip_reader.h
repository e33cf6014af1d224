#pragma once

#include "flashing/esp8266/qn_serial.h"

// Frames a packet for the serial line: puts it between two bytes 0xC0, and escapes these bytes inside it.
QByteArray slip_frame(const QByteArray &packet);

class SlipReader {
public:
    explicit SlipReader(QNSerial &port) : port_(&port) {}

    QByteArray read_packet(); // throws std::runtime_error

private:
    char read_byte(const char *expected);

    QNSerial *port_;
    QByteArray received_;
    int position_ = 0; // of the next byte in received_
};
