#pragma once

#include "oxa/settings/network_backend.h"

class QComboBox;
class QFormLayout;
class SecretRow;

namespace oxa {

// Form rows for the address of an interface: "DHCP", or "Static" with IP, subnet mask, gateway and DNS below it.
class AddressRows final : public QObject {
    Q_OBJECT

public:
    // Object names. Those of the boxes get a number, counted from first_box, e.g. "sbox_ip_0".
    struct Names {
        QString choice, ip, mask, gateway, dns;
        int first_box;
    };
    AddressRows(QFormLayout *form, const Names &names);

    void set_shown(bool shown);
    void set_address(const AddressSettings &address);
    AddressSettings address() const;
    QString find_problem() const; // error message if IP or mask is missing, which would make the board unreachable

private:
    void update();

    QComboBox *const choice_;
    IpEdit *const ip_, *const mask_, *const gateway_, *const dns_;
    bool shown_ = true;
};

// Adds the row for a WPA key. Takes the object names of its field and of its check box "Show Characters".
SecretRow *add_key_row(QFormLayout *form, const QString &field_name, const QString &check_name);
QString find_key_problem(const QString &key); // error message; empty if the key is valid

} // namespace oxa
