#pragma once

#include <cstdint>
#include <vector>

#include <QWidget>

class QComboBox;
class QLineEdit;
class QSpinBox;

// Fields for the settings of extensions that link stacks to a bus, where the master polls the slaves in its list.
namespace bus {

enum Role { SLAVE, MASTER };

// Selects between both roles, and shows the row that belongs to the present one.
QComboBox *make_role_selector();
void show_row_of_role(QComboBox *role, QWidget *slave_row, QWidget *master_row);

using SlaveList = std::vector<std::uint8_t>;

// A list of addresses as text, with an explanation below.
class SlaveListEdit : public QWidget {
public:
    explicit SlaveListEdit(const QString &help);

    void set_slaves(const SlaveList &slaves);
    // Ends with a 0, as the master wants it. An empty text gives no list at all. Throws std::invalid_argument with a
    // text for the user, or std::out_of_range.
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
