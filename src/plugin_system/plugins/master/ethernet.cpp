#include "plugin_system/plugins/master/ethernet.h"

#include <stdexcept>

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>

#include "core/latin1.h"
#include "core/numbers.h"
#include "plugin_system/plugins/master/fields.h"
#include "plugin_system/plugins/master/port_edit.h"
#include "widgets/address_edit.h"
#include "widgets/controls.h"
#include "widgets/secret_row.h"
#include "widgets/value_control.h"

namespace master {

namespace {

constexpr int MAX_CONNECTIONS = 7; // plain and WebSocket connections together

// Adds a row with a value for plain sockets and one for WebSockets.
void add_pair(QWidget *form, const QString &label, QSpinBox *plain, QSpinBox *web) {
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(named(plain, label + " Plain"), 1);
    layout->addWidget(new QLabel("(Plain) /"));
    layout->addWidget(named(web, label + " Web"), 1);
    layout->addWidget(new QLabel("(Web)"));
    plain->setAccessibleName(label + " (Plain)");
    web->setAccessibleName(label + " (Web)");
    row->setFocusProxy(plain);
    add_row(form, label, row);
}

QSpinBox *make_connections_edit(int connections) {
    auto *edit = new QSpinBox;
    edit->setRange(0, MAX_CONNECTIONS);
    edit->setValue(connections);
    return edit;
}

void share_connections(QSpinBox *edit, QSpinBox *other) {
    QObject::connect(edit, qOverload<int>(&QSpinBox::valueChanged), other,
                     [other](int connections) { other->setValue(MAX_CONNECTIONS - connections); });
}

} // namespace

Ethernet::Ethernet(PluginBase &tab, const QuorbMaster &master)
    : ExtensionPage(tab, master, "Save Ethernet Configuration", "Could not save configuration"),
      has_websockets_(tab.firmware_version() >= Version{2, 2, 0}) {
    add_form();
    read_all();
}

void Ethernet::add_form() {
    hostname_ = add_row(this, "Hostname:", make_text_edit(32));
    add_pair(this, "Socket Port:", port_ = new PortEdit(4223), websocket_port_ = new PortEdit(4280));
    add_pair(this, "Max Connections:", connections_ = make_connections_edit(4),
             websocket_connections_ = make_connections_edit(3));
    use_authentication_ = add_row(this, "", new QCheckBox("Use Authentication"));
    secret_ = add_row(this, "Secret:", new SecretRow(64));
    secret_->show_with(use_authentication_);
    address_ = add_row(this, "Address:", new QComboBox);
    address_->addItems({"DHCP", "Static IP"});
    ip_ = add_row(this, "IP:", new IpEdit);
    subnet_mask_ = add_row(this, "Subnet Mask:", new IpEdit);
    gateway_ = add_row(this, "Gateway:", new IpEdit);
    mac_address_ = add_row(this, "MAC Address:", new MacEdit);
    form_layout(this)->addRow(save_button);
    rx_count_ = add_row(this, "RX Count:", new QLabel("0"));
    tx_count_ = add_row(this, "TX Count:", new QLabel("0"));

    const auto enable_addresses = [this](int connection) {
        for (IpEdit *edit : {ip_, subnet_mask_, gateway_})
            edit->setEnabled(connection == QuorbMaster::ETHERNET_CONNECTION_STATIC_IP);
    };
    connect(address_, qOverload<int>(&QComboBox::currentIndexChanged), this, enable_addresses);
    enable_addresses(address_->currentIndex());

    if (has_websockets_) {
        port_->keep_apart_from(websocket_port_);
        websocket_port_->keep_apart_from(port_);
        share_connections(connections_, websocket_connections_);
        share_connections(websocket_connections_, connections_);
    } else {
        use_authentication_->setText("Use Authentication (FW Version >= 2.2.0 required)");
        for (QWidget *control : std::initializer_list<QWidget *>{use_authentication_, websocket_port_, connections_,
                                                                 websocket_connections_})
            forbid(control, this, true);
    }
}

template <class T> void Ethernet::show_addresses(const T &addresses) {
    ip_->set_address(addresses.ip);
    subnet_mask_->set_address(addresses.subnet_mask);
    gateway_->set_address(addresses.gateway);
}

void Ethernet::read_all() {
    read_settings([master = master] { return master.get_ethernet_configuration(); },
                  [this](const QuorbMaster::EthernetConfiguration &configuration) {
                      address_->setCurrentIndex(configuration.connection);
                      if (configuration.connection == QuorbMaster::ETHERNET_CONNECTION_STATIC_IP)
                          show_addresses(configuration);
                      port_->set_port(configuration.port);
                  });
    read_settings([master = master] { return master.get_ethernet_status(); },
                  [this](const QuorbMaster::EthernetStatus &status) {
                      show_obtained_addresses(status);
                      mac_address_->set_address(status.mac_address);
                      hostname_->setText(from_latin1(status.hostname));
                  });
    if (has_websockets_) {
        read_settings([master = master] { return master.get_ethernet_websocket_configuration(); },
                      [this](const QuorbMaster::EthernetWebsocketConfiguration &configuration) {
                          websocket_port_->set_port(configuration.port);
                          websocket_connections_->setValue(configuration.sockets);
                      });
        read_settings([master = master] { return master.get_ethernet_authentication_secret(); },
                      [this](const std::string &secret) { secret_->set_secret(from_latin1(secret)); });
    }
    tab.read_every(
        10'000, [master = master] { return master.get_ethernet_status(); },
        [this](const QuorbMaster::EthernetStatus &status) {
            show_obtained_addresses(status);
            rx_count_->setText(QString::number(status.rx_count));
            tx_count_->setText(QString::number(status.tx_count));
        });
}

// Shows the addresses in use, but only with DHCP: static ones may be newer than these, or still being edited.
void Ethernet::show_obtained_addresses(const QuorbMaster::EthernetStatus &status) {
    if (address_->currentIndex() == QuorbMaster::ETHERNET_CONNECTION_DHCP)
        show_addresses(status);
}

std::function<SaveResult()> Ethernet::prepare_save() {
    const std::string secret = ascii(secret_->secret(), "Secret");
    const std::string hostname = ascii(hostname_->text(), "Hostname");
    if (use_authentication_->isChecked() && secret.empty())
        throw std::invalid_argument("Secret cannot be empty while authentication is used");
    const QuorbMaster::EthernetWebsocketConfiguration websocket{std::uint8_t(websocket_connections_->value()),
                                                                websocket_port_->port()};
    QuorbMaster::EthernetConfiguration configuration{};
    configuration.connection = checked<std::uint8_t>(address_->currentIndex());
    configuration.port = port_->port();
    if (configuration.connection == QuorbMaster::ETHERNET_CONNECTION_STATIC_IP) {
        configuration.ip = ip_->address();
        configuration.subnet_mask = subnet_mask_->address();
        configuration.gateway = gateway_->address();
    }

    return [master = master, configuration, hostname, mac_address = mac_address_->address(), secret, websocket,
            has_websockets = has_websockets_] {
        master.set_ethernet_configuration(configuration.connection, configuration.ip, configuration.subnet_mask,
                                          configuration.gateway, configuration.port);
        master.set_ethernet_hostname(hostname);
        master.set_ethernet_mac_address(mac_address);
        if (has_websockets) {
            master.set_ethernet_authentication_secret(secret);
            master.set_ethernet_websocket_configuration(websocket.sockets, websocket.port);
            if (master.get_ethernet_authentication_secret() != secret ||
                master.get_ethernet_websocket_configuration() != websocket)
                return false;
        }
        return master.get_ethernet_configuration() == configuration;
    };
}

} // namespace master
