#pragma once

#include <QSpinBox>

namespace master {

// The number of a TCP port.
class PortEdit : public QSpinBox {
public:
    explicit PortEdit(int port);

    // A port that the user sets to the other one's number moves on past it.
    void keep_apart_from(const PortEdit *other);

    void set_port(int port); // as it is stored, whatever the other one is
    std::uint16_t port();    // also one that is just being typed

private:
    int last_;
};

} // namespace master
