#pragma once

#include "flashing/esp8266/qn_serial.h"

// Packets on a serial line lie between two bytes 0xC0, which are escaped inside.
QByteArray slip_frame(const QByteArray &packet);

class SlipReader {
public:
    explicit SlipReader(QNSerial &port) : port_(&port) {}

    QByteArray read_packet(); // throws FatalError

private:
    char read_byte(const char *expected);

    QNSerial *port_;
    QByteArray received_;
    int position_ = 0; // of the next byte in received_
};
