#include "core/serial_ports.h"

#include <QFile>
#include <QSerialPortInfo>

#include "core/resources.h"
#include "core/settings.h"

namespace {

struct UsbPort {
    QString path, name, description;
    quint16 vid, pid;
};

std::vector<UsbPort> get_listed_ports() {
    const auto path = get_resources_path("serial_ports.ini", false);
    if (!path)
        return {};
    std::vector<UsbPort> ports;
    const IniFile file(*path);
    QFile text(*path);
    text.open(QFile::ReadOnly);
    while (!text.atEnd()) {
        const QString line = QString::fromUtf8(text.readLine()).trimmed();
        if (!line.startsWith('[') || !line.endsWith(']'))
            continue;
        const auto value = [&, section = line.mid(1, line.size() - 2)](const char *key) {
            return file.read(section, key).value_or(QString());
        };
        bool has_vid, has_pid;
        const UsbPort port{value("Path"), "", value("Description"), value("Vendor").toUShort(&has_vid, 16),
                           value("Product").toUShort(&has_pid, 16)};
        if (!port.path.isEmpty() && has_vid && has_pid)
            ports.push_back(port);
    }
    return ports;
}

std::vector<UsbPort> get_usb_ports() {
    std::vector<UsbPort> ports;
    for (const QSerialPortInfo &port : QSerialPortInfo::availablePorts()) {
        if (port.hasVendorIdentifier() && port.hasProductIdentifier())
            ports.push_back({port.systemLocation(), port.portName(), port.description(), port.vendorIdentifier(),
                             port.productIdentifier()});
    }
    const std::vector<UsbPort> listed = get_listed_ports();
    ports.insert(ports.end(), listed.begin(), listed.end());
    return ports;
}

QString describe(const UsbPort &port) {
    if (port.description == "OXA Quorb - CDC Abstract Control Model (ACM)")
        return port.path + " - OXA Quorb (ACM)";
    if (port.description.isEmpty() || port.description == "n/a" || port.description == port.name)
        return port.path;
    return port.path + " - " + port.description;
}

} // namespace

std::vector<SerialPort> get_serial_ports(std::optional<quint16> vid, std::optional<quint16> pid,
                                         const QString &opaque) {
    std::vector<SerialPort> ports;
    for (const UsbPort &port : get_usb_ports()) {
        if (vid.value_or(port.vid) == port.vid && pid.value_or(port.pid) == port.pid)
            ports.push_back({port.path, describe(port), opaque});
    }
    return ports;
}
