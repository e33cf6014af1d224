#include "core/open_serial_port.h"

#include <system_error>

#include <QFileInfo>
#include <QSerialPort>

void open_serial_port(QSerialPort &port, const QString &path) {
    port.setPortName(path);
    port.setBaudRate(QSerialPort::Baud115200);
    if (port.open(QSerialPort::ReadWrite))
        return;
    if (port.error() != QSerialPort::PermissionError)
        throw SerialPortError(SerialPortError::OTHER, port.errorString());
    // QSerialPort reports the same error if another program is using the port.
    if (QFileInfo(path).isWritable())
        throw SerialPortError(SerialPortError::BUSY, QString::fromStdString(std::generic_category().message(EBUSY)));
    throw SerialPortError(SerialPortError::NO_PERMISSION, port.errorString());
}
