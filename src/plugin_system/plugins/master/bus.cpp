#include "bus.h"

#include <stdexcept>

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>

#include "bindings/ip_connection.h"
#include "core/numbers.h"
#include "plugin_system/plugin_base.h"
#include "widgets/controls.h"

namespace master {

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
    named(edit_, text)->setAccessibleName(text);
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

SlaveList read_slaves(const QuorbMaster &master, GetSlave get) {
    constexpr std::uint8_t MAX_SLAVES = 32;
    SlaveList slaves;
    for (std::uint8_t i = 0; i < MAX_SLAVES; ++i) {
        const std::uint8_t address = (master.*get)(i);
        if (address == 0)
            break;
        slaves.push_back(address);
    }
    return slaves;
}

void write_slaves(const QuorbMaster &master, SetSlave set, const SlaveList &slaves) {
    for (std::size_t i = 0; i < slaves.size(); ++i)
        (master.*set)(checked<std::uint8_t>(i), slaves[i]);
}

bool has_slaves(const QuorbMaster &master, GetSlave get, const SlaveList &slaves) {
    for (std::size_t i = 0; i < slaves.size(); ++i) {
        if ((master.*get)(checked<std::uint8_t>(i)) != slaves[i])
            return false;
    }
    return true;
}

void find_slaves(PluginBase &tab) {
    if (tab.device_info()->enumeration_type == IPConnection::ENUMERATION_TYPE_CONNECTED)
        tab.queue([&ipcon = tab.connection()] { ipcon.enumerate(); }, Ignore{}, OnFailure::ignore);
}

} // namespace master
