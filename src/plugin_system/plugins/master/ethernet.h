#pragma once

#include "plugin_system/plugins/master/extension_page.h"

class IpEdit;
class MacEdit;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QSpinBox;
class SecretRow;

namespace master {

class PortEdit;

// Settings of the Ethernet extension. Like the daemon, it serves clients on a plain port and on one for WebSockets.
class Ethernet final : public ExtensionPage {
public:
    Ethernet(PluginBase &tab, const QuorbMaster &master);

private:
    void add_form();
    void read_all();
    void show_obtained_addresses(const QuorbMaster::EthernetStatus &status);
    template <class T> void show_addresses(const T &addresses); // from a status or a configuration
    std::function<SaveResult()> prepare_save() override;

    const bool has_websockets_; // and authentication, which the same firmware has introduced
    QLineEdit *hostname_;
    PortEdit *port_, *websocket_port_;
    QSpinBox *connections_, *websocket_connections_;
    QCheckBox *use_authentication_;
    SecretRow *secret_;
    QComboBox *address_;
    IpEdit *ip_, *subnet_mask_, *gateway_;
    MacEdit *mac_address_;
    QLabel *rx_count_, *tx_count_;
};

} // namespace master
