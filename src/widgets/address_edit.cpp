#include "widgets/address_edit.h"

#include <algorithm>

#include <QHBoxLayout>
#include <QLabel>

#include "widgets/controls.h"
#include "widgets/spin_boxes.h"

namespace {

template <class Spin, std::size_t COUNT> std::vector<QSpinBox *> make_fields() {
    std::vector<QSpinBox *> fields;
    for (std::size_t i = 0; i < COUNT; ++i) {
        fields.push_back(new Spin);
        fields.back()->setRange(0, 255);
    }
    return fields;
}

template <std::size_t COUNT>
void show_bytes(const std::vector<QSpinBox *> &fields, const std::array<std::uint8_t, COUNT> &bytes) {
    for (std::size_t i = 0; i < COUNT; ++i)
        fields[i]->setValue(bytes[i]);
}

template <std::size_t COUNT> std::array<std::uint8_t, COUNT> read_bytes(const std::vector<QSpinBox *> &fields) {
    std::array<std::uint8_t, COUNT> bytes;
    for (std::size_t i = 0; i < COUNT; ++i)
        bytes[i] = std::uint8_t(fields[i]->value());
    return bytes;
}

} // namespace

AddressEdit::AddressEdit(std::vector<QSpinBox *> fields, const QString &separator, QWidget *parent)
    : QWidget(parent), fields_(std::move(fields)) {
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    for (QSpinBox *field : fields_) {
        if (field != fields_.front())
            layout->addWidget(new QLabel(separator));
        layout->addWidget(field, 1);
    }
    setFocusProxy(fields_.front());
}

void AddressEdit::set_label(const QString &text) {
    for (std::size_t i = 0; i < fields_.size(); ++i)
        named(fields_[i], text + ' ' + QString::number(i));
}

void AddressEdit::set_names(const QString &name, int first) {
    for (std::size_t i = 0; i < fields_.size(); ++i)
        fields_[i]->setObjectName(name + QString::number(first + int(i)));
}

IpEdit::IpEdit(Order order, QWidget *parent) : AddressEdit(make_fields<QSpinBox, 4>(), ".", parent), order_(order) {}

IpEdit::Address IpEdit::in_order(Address address) const {
    if (order_ == Order::last_byte_left)
        std::reverse(address.begin(), address.end());
    return address;
}

void IpEdit::set_address(Address address) {
    show_bytes(fields_, in_order(address));
}

IpEdit::Address IpEdit::address() const {
    return in_order(read_bytes<4>(fields_));
}

MacEdit::MacEdit(QWidget *parent) : AddressEdit(make_fields<SpinBoxHex, 6>(), ":", parent) {}

void MacEdit::set_address(const Address &address) {
    show_bytes(fields_, address);
}

MacEdit::Address MacEdit::address() const {
    return read_bytes<6>(fields_);
}
