#pragma once

#include "oxa/settings/network_backend.h"

namespace oxa {

// For images before 1.10. Each new connection rewrites all settings files, which wicd then loads together.
class WicdBackend final : public NetworkBackend {
public:
    explicit WicdBackend(const BoardContext &board);

    WirelessSettings wireless_settings(const WirelessNetwork &network) const override;
    QString wired_interface() const override;
    AddressSettings wired_settings() const override;

    Job connect_wireless(const QString &interface, const WirelessNetwork &network,
                         const WirelessSettings &settings) const override;
    Job connect_wired(const QString &interface, const AddressSettings &address) const override;
    std::function<nlohmann::ordered_json()> scan(const QString &interface) const override;

private:
    AddressSettings address(int config, const QString &section) const;
    Configs stop_connecting_by_itself() const;
    Job save_and_apply(const Configs &configs, const QStringList &arguments) const;
};

} // namespace oxa
