#pragma once

#include "oxa/settings/network_backend.h"

namespace oxa {

// For images from 1.10 on. The viewer has one wired and one wireless connection of its own. To change one, it runs a
// script that replaces it.
class NetworkManagerBackend final : public NetworkBackend {
public:
    explicit NetworkManagerBackend(const BoardContext &board);

    WirelessSettings wireless_settings(const WirelessNetwork &network) const override;
    QString wired_interface() const override;
    AddressSettings wired_settings() const override;

    Job connect_wireless(const QString &interface, const WirelessNetwork &network,
                         const WirelessSettings &settings) const override;
    Job connect_wired(const QString &interface, const AddressSettings &address) const override;
    std::function<nlohmann::ordered_json()> scan(const QString &interface) const override;

private:
    AddressSettings address(int config) const;
    Job apply(const nlohmann::ordered_json &description) const;
};

} // namespace oxa
