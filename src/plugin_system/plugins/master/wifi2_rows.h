#pragma once

#include <optional>
#include <string>

#include "widgets/address_edit.h"

class QCheckBox;
class QComboBox;

// Rows that the form for the WIFI extension 2.0 uses several times. prefix is prepended to their labels.
namespace master {

class NewSecretEdit;

// Addresses from DHCP or static ones. For DHCP, the fields are hidden, and the extension stores zeros.
class IpRows {
public:
    explicit IpRows(QWidget *form, const QString &prefix = {});

    void show(const IpEdit::Address &ip, const IpEdit::Address &subnet_mask, const IpEdit::Address &gateway);
    void take(IpEdit::Address &ip, IpEdit::Address &subnet_mask, IpEdit::Address &gateway) const;

private:
    QComboBox *configuration_;
    IpEdit *ip_, *subnet_mask_, *gateway_;
};

// An address that is used only if its box is checked. Otherwise, the extension stores zeros.
class OptionalMacRows {
public:
    OptionalMacRows(QWidget *form, const QString &use_text, const QString &label);

    void show(const MacEdit::Address &address);
    MacEdit::Address address() const;

private:
    QCheckBox *use_;
    MacEdit *address_;
};

// How to join an existing network: without encryption, or with a password, which is never shown.
class PasswordRows {
public:
    explicit PasswordRows(QWidget *form, const QString &prefix = {});

    void show(const std::string &password); // empty for an open network
    // Returns nothing if the stored password is to be kept. name is used in error messages.
    std::optional<std::string> password(const char *name) const;

private:
    QComboBox *encryption_;
    NewSecretEdit *password_;
};

} // namespace master
