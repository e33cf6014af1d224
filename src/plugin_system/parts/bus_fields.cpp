#include "plugin_system/parts/bus_fields.h"

#include <algorithm>
#include <stdexcept>

#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>

#include "bindings/quorb_master.h"
#include "core/numbers.h"
#include "widgets/controls.h"

namespace bus {

QComboBox *make_role_selector() {
    auto *role = new QComboBox;
    role->addItems({"Slave", "Master"});
    return role;
}

void show_row_of_role(QComboBox *role, QWidget *slave_row, QWidget *master_row) {
    const auto show = [=](int selected) {
        show_row(slave_row, selected == SLAVE);
        show_row(master_row, selected == MASTER);
    };
    QObject::connect(role, qOverload<int>(&QComboBox::currentIndexChanged), role, show);
    show(role->currentIndex());
}

SlaveListEdit::SlaveListEdit(const QString &help) : edit_(new QLineEdit) {
    auto *explanation = new QLabel(help);
    explanation->setWordWrap(true);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(edit_);
    layout->addWidget(explanation);
    setFocusProxy(edit_);
}

void SlaveListEdit::set_label(const QString &text) {
    named(edit_, text);
}

void SlaveListEdit::set_slaves(const SlaveList &slaves) {
    QStringList addresses;
    for (const std::uint8_t address : slaves)
        addresses += QString::number(address);
    edit_->setText(addresses.join(", "));
}

SlaveList SlaveListEdit::slaves() const {
    const QString text = edit_->text().remove(' ');
    if (text.isEmpty())
        return {};
    SlaveList slaves;
    for (const QString &piece : text.split(',')) {
        bool is_integer = false;
        const qint64 address = piece.toLongLong(&is_integer);
        if (!is_integer)
            throw std::invalid_argument("Could not save configuration: "
                                        "Slave address list was not a list of integers separated by ','");
        slaves.push_back(checked<std::uint8_t>(address));
    }
    slaves.push_back(0);
    return slaves;
}

static QSpinBox *make_number_edit(int minimum, int maximum) {
    auto *number = new QSpinBox;
    number->setRange(minimum, maximum);
    return number;
}

RS485Fields::RS485Fields(QWidget *form)
    : role(add_row(form, "Type:", make_role_selector())),
      speed(add_row(form, "Speed (baud):", make_number_edit(9000, 2000000))),
      parity(add_row(form, "Parity:", new QComboBox)),
      stop_bits(add_row(form, "Stop Bits:", make_number_edit(1, 2))),
      address(add_row(form, "Address:", make_number_edit(1, 255))),
      slaves(add_row(form, "Slave Addresses:",
                     new SlaveListEdit("As comma separated list, e.g. \"5\" (one slave with address 5) or \"1,2,42\" "
                                       "(three slaves with addresses 1, 2 and 42)."))) {
    speed->setValue(2000000);
    parity->addItem("None", int(QuorbMaster::RS485_PARITY_NONE));
    parity->addItem("Even", int(QuorbMaster::RS485_PARITY_EVEN));
    parity->addItem("Odd", int(QuorbMaster::RS485_PARITY_ODD));
    show_row_of_role(role, address, slaves);
}

void RS485Fields::show_line(std::uint32_t speed, char parity, int stop_bits) const {
    this->speed->setValue(int(std::min<std::uint32_t>(speed, this->speed->maximum())));
    this->parity->setCurrentIndex(std::max(0, this->parity->findData(int(parity))));
    this->stop_bits->setValue(stop_bits);
}

char RS485Fields::selected_parity() const {
    return char(parity->currentData().toInt());
}

void RS485Fields::show_address(int address) const {
    this->address->setValue(address);
    role->setCurrentIndex(address == 0 ? MASTER : SLAVE);
}

} // namespace bus
