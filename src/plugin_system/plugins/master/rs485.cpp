#include "rs485.h"

#include <algorithm>

#include <QLabel>

#include "core/numbers.h"
#include "plugin_system/plugins/master/bus.h"
#include "widgets/controls.h"

namespace master {

namespace {

struct Bus {
    std::uint8_t address;
    SlaveList slaves;
};

QSpinBox *make_number_edit(int minimum, int maximum) {
    auto *number = new QSpinBox;
    number->setRange(minimum, maximum);
    return number;
}

} // namespace

RS485::RS485(PluginBase &tab, const QuorbMaster &master)
    : ExtensionPage(tab, master, "Save RS485 Configuration"),
      role_(add_row(this, "Type:", make_role_selector())),
      speed_(add_row(this, "Speed (baud):", make_number_edit(9000, 2000000))),
      parity_(add_row(this, "Parity:", new QComboBox)),
      stop_bits_(add_row(this, "Stop Bits:", make_number_edit(1, 2))),
      address_(add_row(this, "Address:", make_number_edit(1, 255))),
      slaves_(add_row(this, "Slave Addresses:",
                      new SlaveListEdit("As comma separated list, e.g. \"5\" (one slave with address 5) or \"1,2,42\" "
                                        "(three slaves with addresses 1, 2 and 42)."))) {
    form_layout(this)->addRow(save_button);
    crc_errors_ = add_row(this, "CRC Errors:", new QLabel("?"));
    speed_->setValue(2000000);
    parity_->addItem("None", int(QuorbMaster::RS485_PARITY_NONE));
    parity_->addItem("Even", int(QuorbMaster::RS485_PARITY_EVEN));
    parity_->addItem("Odd", int(QuorbMaster::RS485_PARITY_ODD));
    show_row_of_role(role_, address_, slaves_);

    read_settings([master] { return master.get_rs485_configuration(); },
                  [this](const QuorbMaster::RS485Configuration &configuration) {
                      speed_->setValue(int(std::min<std::uint32_t>(configuration.speed, speed_->maximum())));
                      parity_->setCurrentIndex(std::max(0, parity_->findData(int(configuration.parity))));
                      stop_bits_->setValue(configuration.stopbits);
                  });
    read_settings(
        [master] {
            const std::uint8_t address = master.get_rs485_address();
            return Bus{address, read_slaves(master, &QuorbMaster::get_rs485_slave_address)};
        },
        [this](const Bus &bus) {
            slaves_->set_slaves(bus.slaves);
            address_->setValue(bus.address);
            role_->setCurrentIndex(bus.address == 0 ? MASTER : SLAVE);
            if (bus.address == 0)
                find_slaves(this->tab);
        });
    tab.read_every(
        1000, [master] { return master.get_rs485_error_log(); },
        [this](int crc_errors) { crc_errors_->setText(QString::number(crc_errors)); },
        [this] { crc_errors_->setText("?"); });
}

std::function<SaveResult()> RS485::prepare_save() {
    const QuorbMaster::RS485Configuration configuration{
        std::uint32_t(speed_->value()), char(parity_->currentData().toInt()), std::uint8_t(stop_bits_->value())};
    Bus bus{};
    if (role_->currentIndex() == MASTER)
        bus.slaves = slaves_->slaves();
    else
        bus.address = std::uint8_t(address_->value());

    return [master = master, configuration, bus] {
        master.set_rs485_configuration(configuration.speed, configuration.parity, configuration.stopbits);
        master.set_rs485_address(bus.address);
        write_slaves(master, &QuorbMaster::set_rs485_slave_address, bus.slaves);
        return master.get_rs485_address() == bus.address &&
               has_slaves(master, &QuorbMaster::get_rs485_slave_address, bus.slaves);
    };
}

} // namespace master
