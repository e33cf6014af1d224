#include "plugin_system/plugins/master/wifi_status.h"

#include <QGroupBox>
#include <QScrollArea>
#include <QVBoxLayout>

#include "core/latin1.h"
#include "plugin_system/plugins/master/status_rows.h"
#include "widgets/controls.h"

namespace master {

namespace {

constexpr int PERIOD_MS = 1000;

QString name_of(int state, const QStringList &names) {
    return state < names.size() ? names[state] : QString("Unknown (%1)").arg(state);
}

QString yes_or_no(bool value) {
    return value ? "Yes" : "No";
}

// Mesh addresses have upper-case letters and no leading zeros: "A:1B:2C:3D:4E:5F".
QString mesh_mac_text(const std::array<std::uint8_t, 6> &address) {
    QStringList bytes;
    for (const std::uint8_t byte : address)
        bytes += QString::number(byte, 16).toUpper();
    return bytes.join(':');
}

StatusRows add_group(QLayout *layout, const QString &title, const QStringList &labels) {
    auto *group = named(new QGroupBox(title), title);
    layout->addWidget(group);
    return {group, labels};
}

using IpAddress = std::array<std::uint8_t, 4>;

void show_addresses(const StatusRows &rows, const QString &prefix, const IpAddress &ip, const IpAddress &subnet_mask,
                    const IpAddress &gateway, const QString &mac_address) {
    rows.show(prefix + "IP:", ip_text(ip));
    rows.show(prefix + "Subnet Mask:", ip_text(subnet_mask));
    rows.show(prefix + "Gateway:", ip_text(gateway));
    rows.show(prefix + "MAC Address:", mac_address);
}

void show_client(const StatusRows &rows, const QuorbMaster::Wifi2Status &status) {
    rows.set_enabled(status.client_enabled);
    rows.show("Enabled:", yes_or_no(status.client_enabled));
    rows.show("Status:", name_of(status.client_status,
                                 {"Idle", "Connecting", "Wrong Password", "No AP Found", "Connect Failed", "Got IP"}));
    rows.show("Signal Strength:", QString::number(status.client_rssi) + "dB");
    show_addresses(rows, "", status.client_ip, status.client_subnet_mask, status.client_gateway,
                   mac_text(status.client_mac_address));
    rows.show("RX Count:", QString::number(status.client_rx_count));
    rows.show("TX Count:", QString::number(status.client_tx_count));
}

void show_access_point(const StatusRows &rows, const QuorbMaster::Wifi2Status &status) {
    rows.set_enabled(status.ap_enabled);
    rows.show("Enabled:", yes_or_no(status.ap_enabled));
    rows.show("Connected Count:", QString::number(status.ap_connected_count) + " Clients");
    show_addresses(rows, "", status.ap_ip, status.ap_subnet_mask, status.ap_gateway, mac_text(status.ap_mac_address));
    rows.show("RX Count:", QString::number(status.ap_rx_count));
    rows.show("TX Count:", QString::number(status.ap_tx_count));
}

void poll_client_and_access_point(TabDialog *dialog, QLayout *layout, const QuorbMaster &master) {
    const StatusRows client = add_group(layout, "Client",
                                        {"Enabled:", "Status:", "Signal Strength:", "IP:", "Subnet Mask:", "Gateway:",
                                         "MAC Address:", "RX Count:", "TX Count:"});
    const StatusRows access_point = add_group(
        layout, "Access Point",
        {"Enabled:", "Connected Count:", "IP:", "Subnet Mask:", "Gateway:", "MAC Address:", "RX Count:", "TX Count:"});
    dialog->poll([master] { return master.get_wifi2_status(); },
                 [=](const QuorbMaster::Wifi2Status &status) {
                     show_client(client, status);
                     show_access_point(access_point, status);
                 },
                 PERIOD_MS);
}

void poll_mesh(TabDialog *dialog, QLayout *layout, const QuorbMaster &master) {
    const StatusRows rows =
        add_group(layout, "Mesh",
                  {"Status:", "Root Node:", "Root Candidate:", "Connected Nodes:", "Client Hostname:", "Client IP:",
                   "Client Subnet Mask:", "Client Gateway:", "Client MAC Address:", "AP SSID:", "AP IP:",
                   "AP Subnet Mask:", "AP Gateway:", "AP MAC Address:", "RX Count:", "TX Count:"});
    dialog->poll([master] { return master.get_wifi2_mesh_common_status(); },
                 [rows](const QuorbMaster::Wifi2MeshCommonStatus &status) {
                     rows.show("Status:",
                               name_of(status.status, {"Disabled", "WiFi Connecting", "Got IP", "Mesh Local",
                                                       "Mesh Online", "AP Available", "AP Setup", "Leaf Available"}));
                     rows.show("Root Node:", yes_or_no(status.root_node));
                     rows.show("Root Candidate:", yes_or_no(status.root_candidate));
                     rows.show("Connected Nodes:", QString::number(status.connected_nodes));
                     rows.show("RX Count:", QString::number(status.rx_count));
                     rows.show("TX Count:", QString::number(status.tx_count));
                 },
                 PERIOD_MS);
    dialog->poll([master] { return master.get_wifi2_mesh_client_status(); },
                 [rows](const QuorbMaster::Wifi2MeshClientStatus &status) {
                     rows.show("Client Hostname:", from_latin1(status.hostname));
                     show_addresses(rows, "Client ", status.ip, status.subnet_mask, status.gateway,
                                    mesh_mac_text(status.mac_address));
                 },
                 PERIOD_MS);
    dialog->poll([master] { return master.get_wifi2_mesh_ap_status(); },
                 [rows](const QuorbMaster::Wifi2MeshAPStatus &status) {
                     rows.show("AP SSID:", from_latin1(status.ssid));
                     show_addresses(rows, "AP ", status.ip, status.subnet_mask, status.gateway,
                                    mesh_mac_text(status.mac_address));
                 },
                 PERIOD_MS);
}

} // namespace

TabDialog *make_wifi2_status(PluginBase &tab, const QuorbMaster &master, bool is_mesh) {
    auto *dialog = new TabDialog(tab, "WIFI Status");
    auto *groups = new QWidget;
    auto *groups_layout = new QVBoxLayout(groups);
    if (is_mesh)
        poll_mesh(dialog, groups_layout, master);
    else
        poll_client_and_access_point(dialog, groups_layout, master);
    groups_layout->addStretch();

    auto *area = new QScrollArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setWidgetResizable(true);
    area->setWidget(groups);
    auto *layout = new QVBoxLayout(dialog);
    layout->addWidget(area);
    layout->addWidget(make_close_button(dialog), 0, Qt::AlignRight);
    dialog->resize(size_with_values(groups) + QSize(40, 80)); // shows all rows and the button
    return dialog;
}

} // namespace master
