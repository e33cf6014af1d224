#include "plugin_system/plugins/master/rs485.h"

#include <QLabel>

#include "widgets/controls.h"

namespace master {

namespace {

struct Bus {
    std::uint8_t address;
    SlaveList slaves;
};

} // namespace

RS485::RS485(PluginBase &tab, const QuorbMaster &master)
    : ExtensionPage(tab, master, "Save RS485 Configuration"), fields_(this) {
    form_layout(this)->addRow(save_button);
    crc_errors_ = add_row(this, "CRC Errors:", new QLabel("?"));

    read_settings([master] { return master.get_rs485_configuration(); },
                  [this](const QuorbMaster::RS485Configuration &configuration) {
                      fields_.show_line(configuration.speed, configuration.parity, configuration.stopbits);
                  });
    read_settings(
        [master] {
            const std::uint8_t address = master.get_rs485_address();
            return Bus{address, read_slaves(master, &QuorbMaster::get_rs485_slave_address)};
        },
        [this](const Bus &bus) {
            fields_.slaves->set_slaves(bus.slaves);
            fields_.show_address(bus.address);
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
        std::uint32_t(fields_.speed->value()), fields_.selected_parity(), std::uint8_t(fields_.stop_bits->value())};
    Bus bus{};
    if (fields_.role->currentIndex() == MASTER)
        bus.slaves = fields_.slaves->slaves();
    else
        bus.address = std::uint8_t(fields_.address->value());

    return [master = master, configuration, bus] {
        master.set_rs485_configuration(configuration.speed, configuration.parity, configuration.stopbits);
        master.set_rs485_address(bus.address);
        write_slaves(master, &QuorbMaster::set_rs485_slave_address, bus.slaves);
        return master.get_rs485_address() == bus.address &&
               has_slaves(master, &QuorbMaster::get_rs485_slave_address, bus.slaves);
    };
}

} // namespace master
