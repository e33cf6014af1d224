#pragma once

#include <optional>
#include <vector>

#include <QString>

// A serial port that belongs to a USB device.
struct SerialPort {
    QString path;        // "/dev/ttyACM0"
    QString description; // for combo boxes: "/dev/ttyACM0 - OXA Quorb (ACM)"
    QString opaque;      // label passed to get_serial_ports() by the caller, such as "atmel"
};

// Returns the system's ports, then those in the optional resource file "serial_ports.ini", one section each:
//
//     [Board on my desk]
//     Path = /dev/pts/7
//     Vendor = 03EB
//     Product = 6124
//     Description = Simulated Quorb
std::vector<SerialPort> get_serial_ports(std::optional<quint16> vid = {}, std::optional<quint16> pid = {},
                                         const QString &opaque = {});
