#include "oxa/settings/network_manager.h"

#include <QRegularExpression>

namespace oxa {

using nlohmann::ordered_json;

static const QString CONNECTIONS = "/etc/NetworkManager/system-connections/";

// unset replaces the addresses if they come from DHCP.
static ordered_json describe(const AddressSettings &address, const char *unset) {
    const auto text = [&](const IpEdit::Address &part) {
        return address.is_static ? to_text(part).toStdString() : unset;
    };
    const int prefix = address.is_static ? netmask_to_cidr(to_text(address.mask)) : 0;
    return {{"method", address.is_static ? "manual" : "auto"},
            {"dns", text(address.dns)},
            {"address-data", {{"address", text(address.ip)}, {"prefix", prefix}}},
            {"gateway", text(address.gateway)},
            {"dhcp-send-hostname", true}};
}

// Serializes the argument of the script, with a space after each separator.
static QString to_text(const ordered_json &value) {
    if (!value.is_object())
        return QString::fromStdString(value.dump(-1, ' ', true));
    QStringList members;
    for (const auto &[key, member] : value.items())
        members += '"' + QString::fromStdString(key) + "\": " + to_text(member);
    return '{' + members.join(", ") + '}';
}

static ordered_json describe_connection(const char *id, const QString &interface, const char *type) {
    return {{"id", id}, {"interface-name", interface.toStdString()}, {"type", type}, {"autoconnect", true}};
}

// Decodes the escapes of GLib's key files that can occur in a key or a name: "\\", and "\s" at the ends. Others, such
// as "\t", are taken literally: they come from earlier versions, which didn't escape "\".
static QString unescape(const QString &value) {
    static const QRegularExpression ESCAPE(R"(\\\\|^(\\s)+|(\\s)+$)");
    QString text;
    int end = 0;
    for (auto escapes = ESCAPE.globalMatch(value); escapes.hasNext();) {
        const QRegularExpressionMatch escape = escapes.next();
        text += value.mid(end, escape.capturedStart() - end);
        text += escape.captured().endsWith('s') ? QString(escape.capturedLength() / 2, ' ') : "\\";
        end = escape.capturedEnd();
    }
    return text + value.mid(end);
}

// Escapes a space at the end of a line: it belongs to the value, but ConfigText would drop it.
static std::optional<ConfigText> parse_key_file(const QString &text) {
    static const QRegularExpression LAST_BLANK("(=.*) $", QRegularExpression::MultilineOption);
    return ConfigText::parse(QString(text).replace(LAST_BLANK, R"(\1\s)"));
}

// Decodes the name of a network. It consists of byte values if it isn't printable ASCII.
static QString read_name(const QString &value) {
    static const QRegularExpression NUMBERS("^(\\d{1,3};)+$");
    if (!NUMBERS.match(value).hasMatch())
        return unescape(value).replace("\\;", ";");
    QByteArray name;
    for (const QString &byte : value.chopped(1).split(';'))
        name += char(byte.toInt());
    return QString::fromUtf8(name);
}

NetworkManagerBackend::NetworkManagerBackend(const BoardContext &board)
    : NetworkBackend(board, {.status_script = "settings_network_status_nm",
                             .known_networks_script = "settings_network_wireless_scan_nm",
                             .paths = {"/etc/NetworkManager/NetworkManager.conf", CONNECTIONS + "_qn_quorbv_wifi",
                                       CONNECTIONS + "_qn_quorbv_ethernet"},
                             .parse = parse_key_file,
                             .needs_all_files = false,
                             .tells_of_quick_scan = false,
                             .channel_title = "Channel (MHz)",
                             .is_silent_on_connects = true}) {}

// "address1" looks like "192.168.1.20/24,192.168.1.1".
AddressSettings NetworkManagerBackend::address(int config) const {
    const QString address = value(config, "ipv4", "address1"), ip = address.section(',', 0, 0);
    bool has_prefix = false;
    const int prefix = ip.section('/', 1).toInt(&has_prefix);
    if (value(config, "ipv4", "method") != "manual" || !has_prefix)
        return {};
    return {.is_static = true,
            .ip = to_address(ip.section('/', 0, 0)),
            .mask = to_address(cidr_to_netmask(prefix)),
            .gateway = to_address(address.section(',', 1)),
            .dns = to_address(value(config, "ipv4", "dns").section(';', 0, 0))};
}

WirelessSettings NetworkManagerBackend::wireless_settings(const WirelessNetwork &network) const {
    if (network.name != read_name(value(WIRELESS, "wifi", "ssid")))
        return {};
    return {.key = unescape(value(WIRELESS, "wifi-security", "psk")), .address = address(WIRELESS)};
}

QString NetworkManagerBackend::wired_interface() const {
    return value(WIRED, "connection", "interface-name");
}

AddressSettings NetworkManagerBackend::wired_settings() const {
    return address(WIRED);
}

NetworkBackend::Job NetworkManagerBackend::connect_wireless(const QString &interface, const WirelessNetwork &network,
                                                            const WirelessSettings &settings) const {
    ordered_json description{
        {"connection", describe_connection("_qn_quorbv_wifi", interface, "802-11-wireless")},
        {"802-11-wireless",
         {{"ssid", network.name.toStdString()}, {"bssid", network.bssid.toStdString()}, {"hidden", network.is_hidden}}},
        {"ipv4", describe(settings.address, network.is_hidden ? "0" : "")}};
    if (network.encryption != Encryption::open)
        description["802-11-wireless-security"] = {{"auth-alg", "open"},
                                                   {"key-mgmt", "wpa-psk"}, // for WPA2, too
                                                   {"psk", settings.key.toStdString()},
                                                   {"psk-flags", 0}};
    return apply(description);
}

NetworkBackend::Job NetworkManagerBackend::connect_wired(const QString &interface,
                                                         const AddressSettings &address) const {
    return apply({{"connection", describe_connection("_qn_quorbv_ethernet", interface, "802-3-ethernet")},
                  {"802-3-ethernet", {{"auto-negotiate", true}}},
                  {"ipv4", describe(address, "")}});
}

NetworkBackend::Job NetworkManagerBackend::apply(const ordered_json &description) const {
    return [scripts = board_.scripts, description = to_text(description)] {
        scripts.run("settings_network_apply_nm", {description});
    };
}

std::function<nlohmann::ordered_json()> NetworkManagerBackend::scan(const QString &) const {
    return [scripts = board_.scripts, script = traits.known_networks_script] { return scripts.run_json(script); };
}

} // namespace oxa
