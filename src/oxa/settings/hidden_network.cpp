#include "oxa/settings/hidden_network.h"

#include <QLineEdit>
#include <QPushButton>

#include "plugin_system/messages.h"
#include "widgets/controls.h"
#include "widgets/secret_row.h"

namespace oxa {

OXATabSettingsNetworkWirelessConnectHidden::OXATabSettingsNetworkWirelessConnectHidden(QWidget *parent)
    : QDialog(parent), name_(new QLineEdit), bssid_(new MacEdit), encryption_(new QComboBox) {
    setWindowTitle("Connect to Hidden Wireless Network");
    name_->setObjectName("ledit_ssid");
    encryption_->setObjectName("cbox_encryption");
    encryption_->addItems({"Open", "WPA", "WPA2"});
    encryption_->setCurrentText("WPA2");
    auto *cancel = new QPushButton("Cancel"), *connect_button = new QPushButton("Connect");
    cancel->setObjectName("pbutton_cancel");
    cancel->setAutoDefault(false);
    connect_button->setObjectName("pbutton_connect");
    connect_button->setDefault(true);

    auto *form = new QFormLayout(this);
    add_row(form, "SSID:", name_);
    add_row(form, "BSSID:", bssid_);
    const QList<QSpinBox *> boxes = bssid_->findChildren<QSpinBox *>();
    for (int i = 0; i < boxes.size(); ++i)
        boxes[i]->setObjectName(QString("sbox_bssid_%1").arg(i));
    add_row(form, "Encryption:", encryption_);
    key_ = add_key_row(form, "ledit_wpa_key", "chkbox_wpa_key_show");
    address_ = new AddressRows(form, {.choice = "cbox_address",
                                      .ip = "sbox_ip_",
                                      .mask = "sbox_netmask_",
                                      .gateway = "sbox_gw_",
                                      .dns = "sbox_dns_",
                                      .first_box = 0});
    auto *buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(cancel);
    buttons->addWidget(connect_button);
    form->addRow(buttons);

    connect(encryption_, qOverload<int>(&QComboBox::currentIndexChanged), this,
            [this](int index) { show_row(key_, index != 0); });
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(connect_button, &QPushButton::clicked, this, &OXATabSettingsNetworkWirelessConnectHidden::do_verify);
}

void OXATabSettingsNetworkWirelessConnectHidden::do_verify() {
    const auto refuse = [this](const QString &problem) { show_error("Settings | Network", problem, this); };
    if (name_->text().isEmpty())
        return refuse("Please provide access point name.");
    if (name_->text().toUtf8().size() > 32)
        return refuse("The access point name must not be longer than 32 bytes.");
    if (const QString problem = find_key_problem(key_->secret());
        encryption_->currentText() != "Open" && !problem.isEmpty())
        return refuse(problem);
    if (const QString problem = address_->find_problem(); !problem.isEmpty())
        return refuse(problem);
    accept();
}

WirelessNetwork OXATabSettingsNetworkWirelessConnectHidden::network() const {
    QStringList bssid;
    for (const uint8_t part : bssid_->address())
        bssid << QString("%1").arg(part, 2, 16, QChar('0')).toUpper();
    static const Encryption ENCRYPTIONS[] = {Encryption::open, Encryption::wpa1, Encryption::wpa2};
    return {.name = name_->text(),
            .bssid = bssid.join(':'),
            .encryption = ENCRYPTIONS[encryption_->currentIndex()],
            .is_hidden = true};
}

WirelessSettings OXATabSettingsNetworkWirelessConnectHidden::settings() const {
    return {.key = key_->secret(), .address = address_->address()};
}

} // namespace oxa
