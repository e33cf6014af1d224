#include "plugin_system/plugins/master/wifi2_groups.h"

#include <stdexcept>

#include "core/latin1.h"
#include "plugin_system/plugins/master/fields.h"
#include "plugin_system/plugins/master/new_secret_edit.h"
#include "plugin_system/plugins/master/port_edit.h"
#include "widgets/controls.h"

namespace master {

using M = QuorbMaster;

ClientGroup::ClientGroup()
    : ssid_(add_row(this, "SSID:", make_text_edit(32))),
      hostname_(add_row(this, "Hostname:", make_text_edit(32))),
      ip_(this),
      password_(this),
      bssid_(this, "Only connect to AP with specific BSSID", "BSSID:"),
      mac_address_(this, "Use custom MAC Address", "MAC Address:") {
    setTitle("Client Mode");
}

void ClientGroup::show_settings(const Wifi2Settings &settings) {
    const M::Wifi2ClientConfiguration &client = settings.client;
    ssid_->setText(from_latin1(client.ssid));
    hostname_->setText(from_latin1(settings.client_hostname));
    ip_.show(client.ip, client.subnet_mask, client.gateway);
    if (settings.client_password)
        password_.show(*settings.client_password);
    bssid_.show(client.bssid);
    mac_address_.show(client.mac_address);
}

void ClientGroup::take(Wifi2Settings &settings) const {
    M::Wifi2ClientConfiguration &client = settings.client;
    settings.client_hostname = ascii(hostname_->text(), "Client hostname");
    client.ssid = ascii(ssid_->text(), "Client SSID");
    settings.client_password = password_.password("Client password");
    ip_.take(client.ip, client.subnet_mask, client.gateway);
    client.bssid = bssid_.address();
    client.mac_address = mac_address_.address();
}

AccessPointGroup::AccessPointGroup()
    : ssid_(add_row(this, "SSID:", make_text_edit(32))),
      ip_(this),
      encryption_(add_row(this, "Encryption:", new QComboBox)),
      password_(add_row(this, "Password:", new NewSecretEdit("Change Password", 64))),
      hide_ssid_(add_row(this, "", new QCheckBox("Hide SSID"))),
      channel_(add_row(this, "Channel:", new QSpinBox)),
      mac_address_(this, "Use custom MAC Address", "MAC Address:") {
    setTitle("Access Point Mode");
    channel_->setRange(1, 13);
    encryption_->addItem("Open (No Encryption)", M::WIFI2_AP_ENCRYPTION_OPEN);
    encryption_->addItem("WPA PSK", M::WIFI2_AP_ENCRYPTION_WPA_PSK);
    encryption_->addItem("WPA2 PSK", M::WIFI2_AP_ENCRYPTION_WPA2_PSK);
    encryption_->addItem("WPA/WPA2 PSK", M::WIFI2_AP_ENCRYPTION_WPA_WPA2_PSK);
    const auto show_password = [this] {
        show_row(password_, encryption_->currentData() != M::WIFI2_AP_ENCRYPTION_OPEN);
    };
    connect(encryption_, qOverload<int>(&QComboBox::currentIndexChanged), this, show_password);
    show_password();
}

void AccessPointGroup::show_settings(const Wifi2Settings &settings) {
    const M::Wifi2APConfiguration &access_point = settings.access_point;
    ssid_->setText(from_latin1(access_point.ssid));
    ip_.show(access_point.ip, access_point.subnet_mask, access_point.gateway);
    const bool is_wep = access_point.encryption == M::WIFI2_AP_ENCRYPTION_WEP; // no longer supported
    encryption_->setCurrentIndex(
        encryption_->findData(is_wep ? M::WIFI2_AP_ENCRYPTION_WPA_WPA2_PSK : int(access_point.encryption)));
    hide_ssid_->setChecked(access_point.hidden);
    channel_->setValue(access_point.channel);
    mac_address_.show(access_point.mac_address);
}

void AccessPointGroup::take(Wifi2Settings &settings) const {
    M::Wifi2APConfiguration &access_point = settings.access_point;
    access_point.ssid = ascii(ssid_->text(), "Access point SSID");
    const std::string password = ascii(password_->text(), "Access point password");
    if (password_->is_new()) {
        if (password.size() < 8)
            throw std::invalid_argument("Access point password must contain at least 8 characters");
        settings.access_point_password = password;
    }
    ip_.take(access_point.ip, access_point.subnet_mask, access_point.gateway);
    access_point.encryption = selected_value(encryption_);
    access_point.hidden = hide_ssid_->isChecked();
    access_point.channel = std::uint8_t(channel_->value());
    access_point.mac_address = mac_address_.address();
}

MeshGroup::MeshGroup()
    : router_ssid_(add_row(this, "Router SSID:", make_text_edit(31))),
      router_bssid_(this, "Use BSSID (Applies if the router SSID is hidden)", "Router BSSID:"),
      router_password_(this, "Router "),
      root_ip_(this, "Root "),
      group_id_(add_row(this, "Group ID:", new MacEdit)),
      group_ssid_prefix_(add_row(this, "Group SSID Prefix:", make_text_edit(16))),
      gateway_ip_(add_row(this, "Mesh Gateway IP:", new IpEdit)),
      gateway_port_(add_row(this, "Mesh Gateway Port:", new PortEdit(4240))) {
    setTitle("Mesh Mode");
}

void MeshGroup::show_settings(const Wifi2Settings &settings) {
    const M::Wifi2MeshConfiguration &mesh = settings.mesh;
    router_ssid_->setText(from_latin1(settings.mesh_router_ssid));
    router_bssid_.show(mesh.router_bssid);
    if (settings.mesh_router_password)
        router_password_.show(*settings.mesh_router_password);
    root_ip_.show(mesh.root_ip, mesh.root_subnet_mask, mesh.root_gateway);
    group_id_->set_address(mesh.group_id);
    group_ssid_prefix_->setText(from_latin1(mesh.group_ssid_prefix));
    gateway_ip_->set_address(mesh.gateway_ip);
    gateway_port_->set_port(mesh.gateway_port);
}

void MeshGroup::take(Wifi2Settings &settings) const {
    M::Wifi2MeshConfiguration &mesh = settings.mesh;
    settings.mesh_router_ssid = ascii(router_ssid_->text(), "Mesh router SSID");
    settings.mesh_router_password = router_password_.password("Mesh router password");
    mesh.group_ssid_prefix = ascii(group_ssid_prefix_->text(), "Mesh SSID prefix");
    mesh.router_bssid = router_bssid_.address();
    root_ip_.take(mesh.root_ip, mesh.root_subnet_mask, mesh.root_gateway);
    mesh.group_id = group_id_->address();
    mesh.gateway_ip = gateway_ip_->address();
    mesh.gateway_port = gateway_port_->port();
}

} // namespace master
