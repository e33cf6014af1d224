#pragma once

#include <QGroupBox>

#include "plugin_system/plugins/master/wifi2_rows.h"
#include "plugin_system/plugins/master/wifi2_settings.h"

class QLineEdit;
class QSpinBox;

// The parts of the form for the WIFI extension 2.0 that belong to one mode. take() copies the inputs to settings, and
// throws std::invalid_argument with a message for the user.
namespace master {

class PortEdit;

class ClientGroup : public QGroupBox {
public:
    ClientGroup();

    void show_settings(const Wifi2Settings &settings);
    void take(Wifi2Settings &settings) const;

private:
    QLineEdit *ssid_, *hostname_;
    IpRows ip_;
    PasswordRows password_;
    OptionalMacRows bssid_, mac_address_;
};

class AccessPointGroup : public QGroupBox {
public:
    AccessPointGroup();

    void show_settings(const Wifi2Settings &settings);
    void take(Wifi2Settings &settings) const;

private:
    QLineEdit *ssid_;
    IpRows ip_;
    QComboBox *encryption_;
    NewSecretEdit *password_;
    QCheckBox *hide_ssid_;
    QSpinBox *channel_;
    OptionalMacRows mac_address_;
};

class MeshGroup : public QGroupBox {
public:
    MeshGroup();

    void show_settings(const Wifi2Settings &settings);
    void take(Wifi2Settings &settings) const;

private:
    QLineEdit *router_ssid_;
    OptionalMacRows router_bssid_;
    PasswordRows router_password_;
    IpRows root_ip_;
    MacEdit *group_id_;
    QLineEdit *group_ssid_prefix_;
    IpEdit *gateway_ip_;
    PortEdit *gateway_port_;
};

} // namespace master
