#include "oxa/settings/network_list.h"

#include <algorithm>

namespace oxa {

static QString to_text(const nlohmann::ordered_json &value) {
    return QString::fromStdString(value.is_string() ? value.get<std::string>() : value.dump());
}

static Encryption parse_encryption(const nlohmann::ordered_json &network) {
    if (network.at("encryption") == "Off")
        return Encryption::open;
    const auto &method = network.at("encryption_method");
    return method == "WPA1" ? Encryption::wpa1 : method == "WPA2" ? Encryption::wpa2 : Encryption::unsupported;
}

static QString encryption_text(Encryption encryption) {
    switch (encryption) {
    case Encryption::open:
        return "Open";
    case Encryption::wpa1:
        return "WPA1";
    case Encryption::wpa2:
        return "WPA2";
    case Encryption::unsupported:
        break;
    }
    return "Unsupported";
}

std::vector<FoundNetwork> parse_networks(const nlohmann::ordered_json &record) {
    if (!record.is_object())
        throw std::runtime_error("Received invalid data");
    std::vector<FoundNetwork> networks;
    for (const auto &network : record) {
        networks.push_back({.network = {.name = to_text(network.at("essid")),
                                        .bssid = to_text(network.at("bssid")),
                                        .encryption = parse_encryption(network)},
                            .channel = to_text(network.at("channel")),
                            .quality = to_text(network.at("quality")).toInt()});
    }
    return networks;
}

NetworkList::NetworkList(const QString &channel_title) {
    setObjectName("tree_net_wireless_ap");
    setHeaderLabels({"SSID", channel_title, "Security", "Signal Quality"});
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setMinimumHeight(200);
    setColumnWidth(0, 300);
    const int longest_text = fontMetrics().horizontalAdvance(encryption_text(Encryption::unsupported));
    for (int column = 1; column < columnCount(); ++column)
        setColumnWidth(column, std::max(100, longest_text + 20));
}

void NetworkList::show_notice(const QString &text) {
    networks_.clear();
    clear();
    auto *item = new QTreeWidgetItem(this, {text});
    item->setFlags(Qt::NoItemFlags);
    item->setFirstColumnSpanned(true);
}

void NetworkList::show_scanning() {
    show_notice("Scanning...");
}

void NetworkList::show_networks(std::vector<FoundNetwork> networks) {
    std::erase_if(networks, [](const FoundNetwork &found) { return found.network.name.isEmpty(); });
    std::stable_sort(networks.begin(), networks.end(),
                     [](const FoundNetwork &a, const FoundNetwork &b) { return a.quality > b.quality; });
    if (networks.empty())
        return show_notice("No access points found. Scan again?");

    clear();
    networks_ = std::move(networks);
    for (const auto &[network, channel, quality] : networks_)
        new QTreeWidgetItem(
            this, {network.name, channel, encryption_text(network.encryption), QString::number(quality) + '%'});
    setCurrentItem(topLevelItem(0));
}

const WirelessNetwork *NetworkList::selected() const {
    const auto items = selectedItems();
    const int row = items.isEmpty() ? -1 : indexOfTopLevelItem(items.first());
    return row >= 0 && row < int(networks_.size()) ? &networks_[size_t(row)].network : nullptr;
}

} // namespace oxa
