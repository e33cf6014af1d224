#pragma once

#include <optional>
#include <string>

#include "widgets/address_edit.h"

class QCheckBox;
class QComboBox;

// Rows that occur several times in the forms for the WIFI extension 2.0. The prefix stands before their labels.
namespace master {

class NewSecretEdit;

// Addresses by DHCP, for which the extension knows zeros, or static ones. The fields are shown only for those.
class IpRows {
public:
    explicit IpRows(QWidget *form, const QString &prefix = {});

    void show(const IpEdit::Address &ip, const IpEdit::Address &subnet_mask, const IpEdit::Address &gateway);
    void take(IpEdit::Address &ip, IpEdit::Address &subnet_mask, IpEdit::Address &gateway) const;

private:
    QComboBox *configuration_;
    IpEdit *ip_, *subnet_mask_, *gateway_;
};

// An address that is used only if its box is checked. The extension knows zeros otherwise.
class OptionalMacRows {
public:
    OptionalMacRows(QWidget *form, const QString &use_text, const QString &label);

    void show(const MacEdit::Address &address);
    MacEdit::Address address() const;

private:
    QCheckBox *use_;
    MacEdit *address_;
};

// How to enter a network that others run: openly, or with a password that the extension doesn't tell.
class PasswordRows {
public:
    explicit PasswordRows(QWidget *form, const QString &prefix = {});

    void show(const std::string &password); // empty for an open network
    // Nothing if the stored one is to stay. The name is that in the texts for the user.
    std::optional<std::string> password(const char *name) const;

private:
    QComboBox *encryption_;
    NewSecretEdit *password_;
};

} // namespace master
