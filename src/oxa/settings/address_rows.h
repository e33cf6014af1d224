#pragma once

#include "oxa/settings/network_backend.h"

class QComboBox;
class QFormLayout;
class SecretRow;

namespace oxa {

// Rows of a form for an interface's address: "DHCP", or "Static" with four addresses below it.
class AddressRows final : public QObject {
    Q_OBJECT

public:
    // The names of its boxes: "sbox_ip_" and their number, counted from first_box.
    struct Names {
        QString choice, ip, mask, gateway, dns;
        int first_box;
    };
    AddressRows(QFormLayout *form, const Names &names);

    void set_shown(bool shown);
    void set_address(const AddressSettings &address);
    AddressSettings address() const;
    QString find_mistake() const; // with which the board would be out of reach; empty without one

private:
    void update();

    QComboBox *const choice_;
    IpEdit *const ip_, *const mask_, *const gateway_, *const dns_;
    bool shown_ = true;
};

// The key of a wireless network. The names are those of its field and of "Show Characters".
SecretRow *add_key_row(QFormLayout *form, const QString &field_name, const QString &check_name);
QString find_key_mistake(const QString &key); // why no network can have it; empty if one can

} // namespace oxa
