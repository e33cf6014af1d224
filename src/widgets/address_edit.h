#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include <QWidget>

class QSpinBox;

// Edits the bytes of an address, each in its own spin box. Base class of IpEdit and MacEdit.
class AddressEdit : public QWidget {
    Q_OBJECT

public:
    void set_label(const QString &text);                // names the fields from the left: spin_ip_0, spin_ip_1 ...
    void set_names(const QString &name, int first = 1); // sets other object names: "sbox_ip" gives sbox_ip1 ...

protected:
    AddressEdit(std::vector<QSpinBox *> fields, const QString &separator, QWidget *parent);

    std::vector<QSpinBox *> fields_;
};

class IpEdit : public AddressEdit {
    Q_OBJECT

public:
    using Address = std::array<std::uint8_t, 4>;
    enum class Order { first_byte_left, last_byte_left };

    explicit IpEdit(Order order = Order::first_byte_left, QWidget *parent = nullptr);

    void set_address(Address address);
    Address address() const;

private:
    Address in_order(Address address) const;

    Order order_;
};

class MacEdit : public AddressEdit {
    Q_OBJECT

public:
    using Address = std::array<std::uint8_t, 6>;

    explicit MacEdit(QWidget *parent = nullptr);

    void set_address(const Address &address);
    Address address() const;
};
