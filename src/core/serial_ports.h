#pragma once

#include <optional>
#include <vector>

#include <QString>

// A serial port that belongs to a USB device.
struct SerialPort {
    QString path;        // "/dev/ttyACM0"
    QString description; // for choosers: "/dev/ttyACM0 - OXA Quorb (ACM)"
    QString opaque;      // whatever the caller of get_serial_ports() marks its ports with, such as "atmel"
};

// Those of the system, then those of the resource file "serial_ports.ini", which may list others, a section each:
//
//     [Board on my desk]
//     Path = /dev/pts/7
//     Vendor = 03EB
//     Product = 6124
//     Description = Simulated Quorb
std::vector<SerialPort> get_serial_ports(std::optional<quint16> vid = {}, std::optional<quint16> pid = {},
                                         const QString &opaque = {});
