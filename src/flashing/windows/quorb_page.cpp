#include "flashing/windows/quorb_page.h"

#include <algorithm>

#include <QHBoxLayout>
#include <QLabel>

#include "core/resources.h"
#include "flashing/windows/quorb_update.h"
#include "widgets/controls.h"
#include "widgets/port_choice.h"

namespace {

const QString TITLE = "Quorb", NO_BOOTLOADER = "No Quorb in Bootloader found";

// USB IDs of main boards in their bootloader.
constexpr struct {
    quint16 vendor, product;
    const char *kind;
} BOOTLOADERS[] = {{0x03EB, 0x6124, "atmel"}, {0x10C4, 0xEA60, "esp32"}};

} // namespace

QuorbPage::QuorbPage(FlashTasks &tasks)
    : tasks_(tasks),
      port_(named(new QComboBox, "Serial Port")),
      button_refresh_(named(new QPushButton("Refresh"), "Serial Port Refresh")),
      button_flash_(named(new QPushButton("Flash"), "Quorb Flash")) {
    QFormLayout *form = form_layout(this);
    auto *port_and_refresh = new QHBoxLayout;
    port_and_refresh->addWidget(port_, 1);
    port_and_refresh->addWidget(button_refresh_);
    auto *label = new QLabel("Serial Port:");
    label->setBuddy(port_);
    form->addRow(label, port_and_refresh);
    firmware_ =
        new FirmwareChooser(form, {.label = "Firmware:",
                                   .name = "Quorb Firmware",
                                   .browse = "Open Firmware",
                                   .filter = "Firmwares(*.bin);;All Files(*)",
                                   .missing = "Specified custom firmware file is missing or not a regular file!"});
    form->addRow("", button_flash_);
    auto *instructions =
        new QLabel(QString("Read the <a href=\"%1/firmware_flashing\">instructions</a> for flashing Quorbs.")
                       .arg(get_address("Documentation").toHtmlEscaped()));
    instructions->setOpenExternalLinks(true);
    form->addRow("", instructions);

    connect(button_refresh_, &QPushButton::clicked, this, &QuorbPage::refresh_serial_ports);
    connect(port_, qOverload<int>(&QComboBox::currentIndexChanged), this, &QuorbPage::update_ui_state);
    connect(firmware_, &FirmwareChooser::changed, this, &QuorbPage::update_ui_state);
    connect(button_flash_, &QPushButton::clicked, this, &QuorbPage::firmware_save_clicked);
    refresh_serial_ports();
}

void QuorbPage::show_quorb(const QString &url_part) {
    refresh_serial_ports();
    firmware_->forget_choice();
    firmware_->choose(url_part);
}

void QuorbPage::refresh_serial_ports() {
    ports_.clear();
    try {
        for (const auto &bootloader : BOOTLOADERS)
            std::ranges::move(get_serial_ports(bootloader.vendor, bootloader.product, bootloader.kind),
                              std::back_inserter(ports_));
    } catch (const std::exception &) {
        ports_.clear();
        tasks_.show_failure({TITLE, "Could not discover serial ports"});
    }
    offer_ports(port_, ports_, NO_BOOTLOADER);
    update_ui_state();
}

void QuorbPage::update_ui_state() {
    button_flash_->setEnabled(port_->currentData().isValid() && firmware_->is_complete());
}

void QuorbPage::firmware_save_clicked() {
    const SerialPort port = *std::ranges::find(ports_, port_->currentData().toString(), &SerialPort::path);
    if (port.opaque == "atmel")
        firmware_save_atmel(tasks_, port, firmware_->choice(), [this] { refresh_serial_ports(); });
    else
        firmware_save_esp32(tasks_, port, firmware_->choice());
}
