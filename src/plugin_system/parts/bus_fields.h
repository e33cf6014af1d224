#pragma once

#include <cstdint>
#include <vector>

#include <QWidget>

class QComboBox;
class QLineEdit;
class QSpinBox;

// Form fields for extensions that connect stacks over a bus, where the master polls the slaves in its list.
namespace bus {

enum Role { SLAVE, MASTER };

// Selects the role. show_row_of_role() shows only the row that belongs to it.
QComboBox *make_role_selector();
void show_row_of_role(QComboBox *role, QWidget *slave_row, QWidget *master_row);

using SlaveList = std::vector<std::uint8_t>;

// A list of addresses as text, with an explanation below.
class SlaveListEdit : public QWidget {
public:
    explicit SlaveListEdit(const QString &help);

    void set_slaves(const SlaveList &slaves);
    // Returns the addresses and a final 0, as the master expects, or an empty list for an empty text. Throws
    // std::invalid_argument with a message for the user, or std::out_of_range.
    SlaveList slaves() const;

    void set_label(const QString &text);

private:
    QLineEdit *edit_;
};

// The settings of RS485, as rows of a form.
struct RS485Fields {
    explicit RS485Fields(QWidget *form);

    void show_line(std::uint32_t speed, char parity, int stop_bits) const; // parity: 'n', 'e' or 'o'
    char selected_parity() const;
    void show_address(int address) const; // the master's is 0

    QComboBox *const role;
    QSpinBox *const speed;
    QComboBox *const parity;
    QSpinBox *const stop_bits, *const address;
    SlaveListEdit *const slaves;
};

} // namespace bus
