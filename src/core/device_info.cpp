#include "core/device_info.h"

#include <algorithm>
#include <map>

namespace {

using Kind = AbstractInfo::Kind;

const DeviceInfo::Traits MASTER{.kind = Kind::quorb, .quorblet_ports = "abcd", .can_have_extension = true};
const DeviceInfo::Traits OXA{.kind = Kind::quorb, .quorblet_ports = "", .can_have_extension = true};
const DeviceInfo::Traits QUORB{.kind = Kind::quorb, .quorblet_ports = "ab"};
const DeviceInfo::Traits HAT{.kind = Kind::quorb, .quorblet_ports = "abcdefgh", .flashable_like_quorblet = true};
const DeviceInfo::Traits HAT_ZERO{.kind = Kind::quorb, .quorblet_ports = "abcd", .flashable_like_quorblet = true};
const DeviceInfo::Traits KVX{.kind = Kind::kvx, .quorblet_ports = "", .flashable_like_quorblet = true};
const DeviceInfo::Traits QUORBLET{.kind = Kind::quorblet, .quorblet_ports = "", .flashable_like_quorblet = true};
const DeviceInfo::Traits ISOLATOR{.kind = Kind::quorblet, .quorblet_ports = "z", .flashable_like_quorblet = true};

const DeviceInfo::Traits &traits_of(int device_identifier, const QString &position) {
    switch (device_identifier) {
    case 111:
        return HAT;
    case 112:
        return HAT_ZERO;
    case 2122:
        return ISOLATOR;
    }
    if (is_kvx(device_identifier))
        return KVX;
    return position.size() == 1 && position >= "0" && position <= "9" ? QUORB : QUORBLET;
}

} // namespace

QString AbstractInfo::description() const {
    return QString("%1 (%2)\n  installed: %3, latest: %4")
        .arg(name, url_part, get_version_string(firmware_version_installed),
             get_version_string(firmware_version_latest));
}

ToolInfo::ToolInfo(const QString &name, const QString &url_part) : AbstractInfo(Kind::tool) {
    this->name = name;
    this->url_part = url_part;
}

BindingsInfo::BindingsInfo(const QString &url_part) : AbstractInfo(Kind::bindings) {
    this->name = get_bindings_name(url_part);
    this->url_part = url_part;
}

ExtensionInfo::ExtensionInfo() : AbstractInfo(Kind::extension) {
    name = "Unknown";
}

QString ExtensionInfo::get_combo_item() const {
    const auto master = master_info.lock();
    const QString extension = QString("%1 (%2)").arg(name, get_version_string(firmware_version_installed));
    return master ? extension + " @ " + master->get_combo_item() : extension;
}

DeviceInfo::DeviceInfo(const Traits &traits)
    : AbstractInfo(traits.kind),
      quorblet_ports(traits.quorblet_ports),
      flashable_like_quorblet(traits.flashable_like_quorblet),
      can_have_extension(traits.can_have_extension) {}

std::vector<DeviceInfo::Connection> DeviceInfo::connections_items() const {
    std::vector<Connection> items;
    for (const auto &[port, device] : connections_) {
        if (auto connected = device.lock())
            items.emplace_back(port, std::move(connected));
    }
    return items;
}

std::vector<QString> DeviceInfo::connections_keys() const {
    std::vector<QString> ports;
    for (const auto &[port, device] : connections_items())
        ports.push_back(port);
    return ports;
}

std::vector<std::shared_ptr<DeviceInfo>> DeviceInfo::connections_values() const {
    std::vector<std::shared_ptr<DeviceInfo>> devices;
    for (const auto &[port, device] : connections_items())
        devices.push_back(device);
    return devices;
}

std::vector<std::shared_ptr<DeviceInfo>> DeviceInfo::connections_get(const QString &port) const {
    std::vector<std::shared_ptr<DeviceInfo>> devices;
    for (const auto &[other_port, device] : connections_items()) {
        if (other_port == port)
            devices.push_back(device);
    }
    return devices;
}

bool DeviceInfo::connections_add_item(const Connection &connection) {
    const bool taken = !connections_get(connection.first).empty();
    connections_.push_back(connection);
    mark_as_changed();
    return taken;
}

void DeviceInfo::connections_remove_item(const Connection &connection) {
    if (std::erase_if(connections_, [&](const auto &item) {
            return item.first == connection.first && item.second.lock() == connection.second;
        }))
        mark_as_changed();
}

void DeviceInfo::connections_remove_value(const std::shared_ptr<DeviceInfo> &device) {
    if (std::erase_if(connections_, [&](const auto &item) { return item.second.lock() == device; }))
        mark_as_changed();
}

std::shared_ptr<ExtensionInfo> DeviceInfo::get_extension_info(int extension_type) const {
    for (const auto &extension : extensions) {
        if (extension && extension->extension_type == extension_type)
            return extension;
    }
    return nullptr;
}

QString DeviceInfo::get_combo_item() const {
    return QString("%1 [%2] (%3)").arg(name, uid, get_version_string(firmware_version_installed));
}

QString DeviceInfo::description() const {
    QString text = AbstractInfo::description();
    text += QString("\n  UID: %1, connected to: %2, position: %3, hardware: %4, identifier: %5")
                .arg(uid, connected_uid, position, get_version_string(hardware_version))
                .arg(device_identifier);
    text +=
        QString("\n  tab: %1, tab window: %2").arg(plugin.isNull() ? "no" : "yes", tab_window.isNull() ? "no" : "yes");
    for (const auto &[port, device] : connections_items())
        text += QString("\n  %1: %2 [%3]").arg(port, device->name, device->uid);
    return text;
}

QuorbMasterInfo::QuorbMasterInfo() : DeviceInfo(MASTER) {}

QuorbOXAInfo::QuorbOXAInfo()
    : DeviceInfo(OXA), quorbv_info(*this, std::make_shared<ToolInfo>("Quorb Viewer", "quorbv")) {}

bool QuorbOXAInfo::has_quorbv_update() const {
    return quorbv_info->get()->has_update() && firmware_version_installed.get() >= FIRST_IMAGE_WITH_SOFTWARE_UPDATES;
}

std::shared_ptr<DeviceInfo> make_device_info(int device_identifier, const QString &position) {
    if (device_identifier == 13)
        return std::make_shared<QuorbMasterInfo>();
    if (device_identifier == 17)
        return std::make_shared<QuorbOXAInfo>();
    return std::make_shared<DeviceInfo>(traits_of(device_identifier, position));
}

bool is_kvx(int device_identifier) {
    return QString::number(device_identifier).startsWith("20");
}

QString get_bindings_name(const QString &url_part) {
    static const std::map<QString, QString> NAMES{{"c", "C/C++ Bindings"},
                                                  {"csharp", "C#/Mono Bindings"},
                                                  {"delphi", "Delphi/Lazarus Bindings"},
                                                  {"java", "Java Bindings"},
                                                  {"javascript", "JavaScript Bindings"},
                                                  {"matlab", "Octave Bindings"},
                                                  {"perl", "Perl Bindings"},
                                                  {"php", "PHP Bindings"},
                                                  {"python", "Python Bindings"},
                                                  {"ruby", "Ruby Bindings"},
                                                  {"shell", "Shell Bindings"},
                                                  {"vbnet", "VB.NET Bindings"}};
    const auto name = NAMES.find(url_part);
    return name == NAMES.end() ? QString() : name->second;
}

QString position_text(const QString &position) {
    return position.left(1).toUpper() + position.mid(1);
}
