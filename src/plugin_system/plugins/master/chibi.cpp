#include "plugin_system/plugins/master/chibi.h"

#include <algorithm>

#include <QLabel>

#include "core/numbers.h"
#include "plugin_system/plugins/master/bus.h"
#include "widgets/controls.h"

namespace master {

namespace {

struct Band {
    const char *name;
    int first_channel, last_channel;
};

constexpr Band BANDS[] = { // in the device's order
    {"OQPSK 868Mhz (Europe)", 0, 0},
    {"OQPSK 915Mhz (US)", 1, 10},
    {"OQPSK 780Mhz (China)", 0, 3},
    {"BPSK40 915Mhz", 1, 10}};

QSpinBox *make_address_edit() {
    auto *address = new QSpinBox;
    address->setRange(0, 255);
    return address;
}

} // namespace

struct Chibi::Settings {
    std::uint8_t frequency, channel, address, master_address;
    SlaveList slaves; // written only if this stack is the master
};

Chibi::Chibi(PluginBase &tab, const QuorbMaster &master)
    : ExtensionPage(tab, master, "Save Chibi Configuration"),
      signal_strength_(add_row(this, "Signal Strength:", new QLabel("0 dBm"))),
      address_(add_row(this, "Address:", make_address_edit())),
      frequency_(add_row(this, "Frequency:", new QComboBox)),
      channel_(add_row(this, "Channel:", new QComboBox)),
      role_(add_row(this, "Type:", make_role_selector())),
      master_address_(add_row(this, "Master Address:", make_address_edit())),
      slaves_(add_row(this, "Slave Addresses:",
                      new SlaveListEdit("As comma separated list e.g. \"5\" (one slave with address 5) or \"1,2,42\" "
                                        "(three slaves with addresses 1, 2 and 42)."))) {
    form_layout(this)->addRow(save_button);
    for (const Band &band : BANDS)
        frequency_->addItem(band.name);
    connect(frequency_, qOverload<int>(&QComboBox::currentIndexChanged), this,
            [this] { offer_channels(channel_->currentData().toInt()); });
    offer_channels(0);
    show_row_of_role(role_, master_address_, slaves_);

    read_settings(
        [master] {
            Settings settings;
            settings.address = master.get_chibi_address();
            settings.slaves = read_slaves(master, &QuorbMaster::get_chibi_slave_address);
            settings.master_address = master.get_chibi_master_address();
            settings.frequency = master.get_chibi_frequency();
            settings.channel = master.get_chibi_channel();
            return settings;
        },
        [this](const Settings &settings) { show_settings(settings); });
    tab.read_every(
        1000, [master] { return master.get_chibi_signal_strength(); },
        [this](int strength) { signal_strength_->setText(QString::number(strength) + " dBm"); });
}

void Chibi::show_settings(const Settings &settings) {
    address_->setValue(settings.address);
    frequency_->setCurrentIndex(settings.frequency);
    offer_channels(settings.channel);
    master_address_->setValue(settings.master_address);
    slaves_->set_slaves(settings.slaves);
    const bool is_master = settings.address == settings.master_address;
    role_->setCurrentIndex(is_master ? MASTER : SLAVE);
    if (is_master)
        find_slaves(tab);
}

// Each band has its own channels. Selects the preferred one if the band has it, or else the first.
void Chibi::offer_channels(int preferred) {
    channel_->clear();
    const int frequency = frequency_->currentIndex();
    if (frequency < 0)
        return;
    for (int channel = BANDS[frequency].first_channel; channel <= BANDS[frequency].last_channel; ++channel)
        channel_->addItem(QString::number(channel), channel);
    channel_->setCurrentIndex(std::max(0, channel_->findData(preferred)));
}

std::function<SaveResult()> Chibi::prepare_save() {
    Settings settings;
    settings.frequency = checked<std::uint8_t>(frequency_->currentIndex());
    settings.channel = checked<std::uint8_t>(channel_->currentData().toInt());
    settings.address = std::uint8_t(address_->value());
    settings.master_address = settings.address;
    if (role_->currentIndex() == MASTER)
        settings.slaves = slaves_->slaves();
    else
        settings.master_address = std::uint8_t(master_address_->value());

    return [master = master, settings] {
        master.set_chibi_frequency(settings.frequency);
        master.set_chibi_channel(settings.channel);
        master.set_chibi_address(settings.address);
        master.set_chibi_master_address(settings.master_address);
        write_slaves(master, &QuorbMaster::set_chibi_slave_address, settings.slaves);
        return master.get_chibi_frequency() == settings.frequency && master.get_chibi_channel() == settings.channel &&
               master.get_chibi_address() == settings.address &&
               master.get_chibi_master_address() == settings.master_address &&
               has_slaves(master, &QuorbMaster::get_chibi_slave_address, settings.slaves);
    };
}

} // namespace master
