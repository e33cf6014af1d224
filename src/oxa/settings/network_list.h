#pragma once

#include <QTreeWidget>

#include "oxa/settings/network_backend.h"

namespace oxa {

struct FoundNetwork {
    WirelessNetwork network;
    QString channel;
    int quality; // of the signal, in percent
};

// Parses the output of the scan scripts. Throws if it is invalid.
std::vector<FoundNetwork> parse_networks(const nlohmann::ordered_json &record);

// The found networks that have a name, the best signal first. If there are none, a notice says why.
class NetworkList final : public QTreeWidget {
    Q_OBJECT

public:
    explicit NetworkList(const QString &channel_title);

    void show_scanning();
    void show_networks(std::vector<FoundNetwork> networks); // and selects the first

    bool has_networks() const { return !networks_.empty(); }
    const WirelessNetwork *selected() const;

private:
    void show_notice(const QString &text);

    std::vector<FoundNetwork> networks_; // in the order of the rows
};

} // namespace oxa
