#pragma once

#include <QDialog>

#include "oxa/settings/address_rows.h"

class MacEdit;
class QLineEdit;

namespace oxa {

// Asks for the data of a hidden wireless network, i.e. one that doesn't broadcast its name.
class OXATabSettingsNetworkWirelessConnectHidden final : public QDialog {
    Q_OBJECT

public:
    explicit OXATabSettingsNetworkWirelessConnectHidden(QWidget *parent);

    WirelessNetwork network() const;
    WirelessSettings settings() const;

private:
    void do_verify(); // accepts the dialog if the input is valid

    QLineEdit *const name_;
    MacEdit *const bssid_;
    QComboBox *const encryption_;
    SecretRow *key_;
    AddressRows *address_;
};

} // namespace oxa
