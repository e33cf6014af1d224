#include "oxa/settings/address_rows.h"

#include <QLineEdit>
#include <QRegularExpression>

#include "widgets/controls.h"
#include "widgets/secret_row.h"

namespace oxa {

static QComboBox *add_choice(QFormLayout *form, const QString &name) {
    auto *choice = new QComboBox;
    choice->setObjectName(name);
    choice->addItems({"DHCP", "Static"});
    return add_row(form, "Address:", choice);
}

static IpEdit *add_boxes(QFormLayout *form, const QString &label, const QString &name, int first_box) {
    auto *edit = add_row(form, label, new IpEdit);
    edit->set_names(name, first_box);
    return edit;
}

AddressRows::AddressRows(QFormLayout *form, const Names &names)
    : QObject(form),
      choice_(add_choice(form, names.choice)),
      ip_(add_boxes(form, "IP:", names.ip, names.first_box)),
      mask_(add_boxes(form, "Subnet Mask:", names.mask, names.first_box)),
      gateway_(add_boxes(form, "Gateway:", names.gateway, names.first_box)),
      dns_(add_boxes(form, "DNS:", names.dns, names.first_box)) {
    connect(choice_, qOverload<int>(&QComboBox::currentIndexChanged), this, &AddressRows::update);
    update();
}

void AddressRows::set_shown(bool shown) {
    shown_ = shown;
    update();
}

void AddressRows::update() {
    show_row(choice_, shown_);
    for (IpEdit *edit : {ip_, mask_, gateway_, dns_})
        show_row(edit, shown_ && choice_->currentIndex() == 1);
}

void AddressRows::set_address(const AddressSettings &address) {
    ip_->set_address(address.ip);
    mask_->set_address(address.mask);
    gateway_->set_address(address.gateway);
    dns_->set_address(address.dns);
    choice_->setCurrentIndex(address.is_static ? 1 : 0);
}

AddressSettings AddressRows::address() const {
    return {.is_static = choice_->currentIndex() == 1,
            .ip = ip_->address(),
            .mask = mask_->address(),
            .gateway = gateway_->address(),
            .dns = dns_->address()};
}

QString AddressRows::find_problem() const {
    const AddressSettings settings = address();
    const bool is_missing = settings.ip == IpEdit::Address{} || settings.mask == IpEdit::Address{};
    return settings.is_static && is_missing ? "Please provide IP and subnet mask." : "";
}

SecretRow *add_key_row(QFormLayout *form, const QString &field_name, const QString &check_name) {
    auto *key = add_row(form, "WPA Key:", new SecretRow(64));
    key->findChild<QLineEdit *>()->setObjectName(field_name);
    key->findChild<QCheckBox *>()->setObjectName(check_name);
    return key;
}

QString find_key_problem(const QString &key) {
    static const QRegularExpression DIGITS("^[0-9A-Fa-f]{64}$");
    if (key.isEmpty())
        return "Please provide WPA key.";
    const int length = key.toUtf8().size();
    const bool is_possible = (length >= 8 && length <= 63) || key.contains(DIGITS);
    return is_possible ? "" : "The WPA key must have 8 to 63 characters, or 64 hexadecimal digits.";
}

} // namespace oxa
