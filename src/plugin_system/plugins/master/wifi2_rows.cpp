#include "plugin_system/plugins/master/wifi2_rows.h"

#include "core/latin1.h"
#include "plugin_system/plugins/master/new_secret_edit.h"
#include "widgets/controls.h"

namespace master {

namespace {

enum { DHCP, STATIC_IP };
enum { OPEN, PSK };

// Calls show now and whenever another item is selected.
template <class F> void follow(QComboBox *selector, F show) {
    QObject::connect(selector, qOverload<int>(&QComboBox::currentIndexChanged), selector, show);
    show(selector->currentIndex());
}

} // namespace

IpRows::IpRows(QWidget *form, const QString &prefix)
    : configuration_(add_row(form, prefix + "IP Configuration:", new QComboBox)),
      ip_(add_row(form, prefix + "IP:", new IpEdit)),
      subnet_mask_(add_row(form, prefix + "Subnet Mask:", new IpEdit)),
      gateway_(add_row(form, prefix + "Gateway:", new IpEdit)) {
    configuration_->addItems({"DHCP", "Static IP"});
    follow(configuration_, [edits = std::array{ip_, subnet_mask_, gateway_}](int configuration) {
        for (IpEdit *edit : edits)
            show_row(edit, configuration == STATIC_IP);
    });
}

void IpRows::show(const IpEdit::Address &ip, const IpEdit::Address &subnet_mask, const IpEdit::Address &gateway) {
    configuration_->setCurrentIndex(ip == IpEdit::Address{} ? DHCP : STATIC_IP);
    ip_->set_address(ip);
    subnet_mask_->set_address(subnet_mask);
    gateway_->set_address(gateway);
}

void IpRows::take(IpEdit::Address &ip, IpEdit::Address &subnet_mask, IpEdit::Address &gateway) const {
    const bool is_static = configuration_->currentIndex() == STATIC_IP;
    ip = is_static ? ip_->address() : IpEdit::Address{};
    subnet_mask = is_static ? subnet_mask_->address() : IpEdit::Address{};
    gateway = is_static ? gateway_->address() : IpEdit::Address{};
}

OptionalMacRows::OptionalMacRows(QWidget *form, const QString &use_text, const QString &label)
    : use_(add_row(form, "", new QCheckBox(use_text))), address_(add_row(form, label, new MacEdit)) {
    QObject::connect(use_, &QCheckBox::toggled, address_, [address = address_](bool use) { show_row(address, use); });
    show_row(address_, false);
}

void OptionalMacRows::show(const MacEdit::Address &address) {
    use_->setChecked(address != MacEdit::Address{});
    if (use_->isChecked())
        address_->set_address(address);
}

MacEdit::Address OptionalMacRows::address() const {
    return use_->isChecked() ? address_->address() : MacEdit::Address{};
}

PasswordRows::PasswordRows(QWidget *form, const QString &prefix)
    : encryption_(add_row(form, prefix + "Encryption:", new QComboBox)),
      password_(add_row(form, prefix + "Password:", new NewSecretEdit("Change Password", 64))) {
    encryption_->addItems({"Open (No Encryption)", "WPA/WPA2 PSK"});
    encryption_->setCurrentIndex(PSK);
    follow(encryption_, [password = password_](int encryption) { show_row(password, encryption == PSK); });
}

void PasswordRows::show(const std::string &password) {
    encryption_->setCurrentIndex(password.empty() ? OPEN : PSK);
}

std::optional<std::string> PasswordRows::password(const char *name) const {
    const std::string password = ascii(password_->text(), name);
    if (encryption_->currentIndex() == OPEN)
        return "";
    return password_->is_new() ? std::optional(password) : std::nullopt;
}

} // namespace master
