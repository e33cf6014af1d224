#include "oxa/settings/wicd.h"

#include <QRegularExpression>

#include "oxa/board/file.h"

namespace oxa {

static const QString WIRED_PROFILE = "wired-default"; // shared by all wired interfaces

// Throws if wicd would truncate the key: it drops spaces at the ends, and a first ";" after a space begins a comment.
static void check_key(const QString &key) {
    static const QRegularExpression LOST("^\\s|\\s$|^[^;]*\\s;");
    if (key.contains(LOST))
        throw std::invalid_argument("On images before 1.10, the WPA key must not begin or end with a space, or have a "
                                    "space before its first semicolon.");
}

static void set_all(KeyValues &section, const QStringList &keys, const QString &value) {
    for (const QString &key : keys)
        section.set(key, value);
}

static void set_address(KeyValues &section, const AddressSettings &address) {
    set_all(section, {"broadcast", "search_domain", "dns_domain", "dns2", "dns3"}, "None");
    const std::pair<const char *, IpEdit::Address> VALUES[] = {
        {"ip", address.ip}, {"netmask", address.mask}, {"gateway", address.gateway}, {"dns1", address.dns}};
    for (const auto &[key, value] : VALUES)
        section.set(key, address.is_static && value != IpEdit::Address{} ? to_text(value) : "None");
}

WicdBackend::WicdBackend(const BoardContext &board)
    : NetworkBackend(board, {.status_script = "settings_network_status",
                             .known_networks_script = "settings_network_wireless_scan_cache",
                             .paths = {"/etc/wicd/manager-settings.conf", "/etc/wicd/wireless-settings.conf",
                                       "/etc/wicd/wired-settings.conf"},
                             .parse = ConfigText::parse,
                             .needs_all_files = true,
                             .tells_of_quick_scan = true,
                             .channel_title = "Channel",
                             .is_silent_on_connects = false}) {}

AddressSettings WicdBackend::address(int config, const QString &section) const {
    const QString ip = value(config, section, "ip");
    if (ip.isEmpty() || ip == "None")
        return {};
    return {.is_static = true,
            .ip = to_address(ip),
            .mask = to_address(value(config, section, "netmask")),
            .gateway = to_address(value(config, section, "gateway")),
            .dns = to_address(value(config, section, "dns1"))};
}

WirelessSettings WicdBackend::wireless_settings(const WirelessNetwork &network) const {
    return {.key = value(WIRELESS, network.bssid, "key"), .address = address(WIRELESS, network.bssid)};
}

QString WicdBackend::wired_interface() const {
    return value(MANAGER, "Settings", "wired_interface");
}

AddressSettings WicdBackend::wired_settings() const {
    return address(WIRED, WIRED_PROFILE);
}

NetworkBackend::Configs WicdBackend::stop_connecting_by_itself() const {
    Configs changed = configs();
    if (!changed[MANAGER].find("Settings"))
        throw std::runtime_error("The manager's settings are incomplete");
    for (const QString &network : changed[WIRELESS].sections())
        changed[WIRELESS][network].set("automatic", "False");
    changed[WIRED][WIRED_PROFILE].set("default", "False");
    return changed;
}

NetworkBackend::Job WicdBackend::connect_wireless(const QString &interface, const WirelessNetwork &network,
                                                  const WirelessSettings &settings) const {
    Configs changed = stop_connecting_by_itself();
    changed[MANAGER]["Settings"].set("wireless_interface", interface);

    KeyValues &section = changed[WIRELESS][network.bssid];
    section.set("automatic", "True");
    section.set("essid", network.name);
    section.set("bssid", network.bssid);
    section.set("use_static_dns", settings.address.is_static ? "True" : "False");
    set_address(section, settings.address);
    if (network.encryption == Encryption::open) {
        for (const char *key : {"encryption", "enctype", "key", "encryption_method"})
            section.remove(key);
    } else {
        check_key(settings.key);
        section.set("encryption", "True");
        section.set("enctype", "wpa");
        section.set("key", settings.key);
        section.set("encryption_method", network.encryption == Encryption::wpa1 ? "WPA1" : "WPA2");
    }
    return save_and_apply(changed, {interface, value(MANAGER, "Settings", "wireless_interface", "None"), "wireless"});
}

NetworkBackend::Job WicdBackend::connect_wired(const QString &interface, const AddressSettings &address) const {
    Configs changed = stop_connecting_by_itself();
    changed[MANAGER]["Settings"].set("wired_interface", interface);
    KeyValues &section = changed[WIRED][WIRED_PROFILE];
    section.set("default", "True");
    set_address(section, address);
    if (address.is_static)
        section.set("use_static_dns", "True");
    return save_and_apply(changed, {interface, wired_interface(), "wired"});
}

// Writes the new files next to the old ones. The script replaces these when all three are complete, so a lost
// connection leaves the board unchanged.
NetworkBackend::Job WicdBackend::save_and_apply(const Configs &configs, const QStringList &arguments) const {
    return [session = board_.session, scripts = board_.scripts, paths = traits.paths, configs, arguments] {
        for (size_t i = 0; i < paths.size(); ++i)
            write_draft(session, paths[i] + ".new", configs[i].to_text().toUtf8());
        scripts.run("settings_network_apply", arguments);
    };
}

std::function<nlohmann::ordered_json()> WicdBackend::scan(const QString &interface) const {
    configs(); // throws if they weren't read, since the previous interface has to be restored
    return [scripts = board_.scripts, interface, previous = value(MANAGER, "Settings", "wireless_interface")] {
        return scripts.run_json("settings_network_wireless_scan", {interface, previous});
    };
}

} // namespace oxa
