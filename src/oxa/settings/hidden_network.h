#pragma once

#include <QDialog>

#include "oxa/settings/address_rows.h"

class MacEdit;
class QLineEdit;

namespace oxa {

// Asks for a wireless network that doesn't tell its name.
class OXATabSettingsNetworkWirelessConnectHidden final : public QDialog {
    Q_OBJECT

public:
    explicit OXATabSettingsNetworkWirelessConnectHidden(QWidget *parent);

    WirelessNetwork network() const;
    WirelessSettings settings() const;

private:
    void do_verify(); // and closes the dialog if all is given

    QLineEdit *const name_;
    MacEdit *const bssid_;
    QComboBox *const encryption_;
    SecretRow *key_;
    AddressRows *address_;
};

} // namespace oxa
