#pragma once

#include <QSpinBox>

namespace master {

class PortEdit : public QSpinBox {
public:
    explicit PortEdit(int port);

    // If the user selects the port of other, moves on to the next number.
    void keep_apart_from(const PortEdit *other);

    void set_port(int port); // for the stored port, even if it equals the other one
    std::uint16_t port();    // even if it is still being typed

private:
    int last_;
};

} // namespace master
