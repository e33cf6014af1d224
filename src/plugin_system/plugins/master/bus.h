#pragma once

#include <cstdint>
#include <vector>

#include <QWidget>

#include "bindings/quorb_master.h"

class PluginBase;
class QComboBox;
class QLineEdit;

// What Chibi and RS485 have in common. Both link stacks to a bus, where the master polls the slaves in its list.
namespace master {

enum BusRole { SLAVE, MASTER };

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

// The master keeps its list entry by entry.
using GetSlave = std::uint8_t (QuorbMaster::*)(Checked<std::uint8_t> index) const;
using SetSlave = void (QuorbMaster::*)(Checked<std::uint8_t> index, Checked<std::uint8_t> address) const;
SlaveList read_slaves(const QuorbMaster &master, GetSlave get); // without the 0 at the end
void write_slaves(const QuorbMaster &master, SetSlave set, const SlaveList &slaves);
bool has_slaves(const QuorbMaster &master, GetSlave get, const SlaveList &slaves);

// The daemon learns of the stacks behind a master that was just plugged in only when it asks again.
void find_slaves(PluginBase &tab);

} // namespace master
