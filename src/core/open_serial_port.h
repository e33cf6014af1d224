#pragma once

#include <stdexcept>

#include <QString>

class QSerialPort;

class SerialPortError : public std::runtime_error {
public:
    enum Reason { BUSY, NO_PERMISSION, OTHER };

    SerialPortError(Reason reason, const QString &text) : std::runtime_error(text.toStdString()), reason(reason) {}

    const Reason reason; // BUSY: another program is using the port
};

// Opens the port with 115200 baud, 8 data bits, 1 stop bit, no parity and no flow control. Throws SerialPortError.
void open_serial_port(QSerialPort &port, const QString &path);
