#include "flashing/windows/extension_page.h"

#include <QSignalBlocker>

#include "bindings/error.h"
#include "bindings/quorb_master.h"
#include "flashing/esp8266/esp_flash.h"
#include "flashing/firmware_archive.h"
#include "plugin_system/device_tab.h"
#include "widgets/controls.h"
#include "widgets/readable_color.h"

namespace {

const QString TITLE = "Extension Firmware", NO_EXTENSION = "No Extension found";
constexpr int URL_PART_ROLE = Qt::UserRole + 1;

void check_format(const QByteArray &firmware) try { read_zip(firmware); } catch (const std::runtime_error &) {
    throw TaskFailure(TITLE, "Firmware file does not have correct format");
}

} // namespace

ExtensionPage::ExtensionPage(FlashTasks &tasks)
    : tasks_(tasks),
      extension_(new QComboBox),
      usb_hint_(named(new QLabel("Master Quorb has to be directly connected to USB to flash this Extension."),
                      "Extension USB Hint")),
      button_flash_(named(new QPushButton("Flash"), "Extension Flash")) {
    QFormLayout *form = form_layout(this);
    add_row(form, "Extension:", extension_);
    firmware_ =
        new FirmwareChooser(form, {.label = "Firmware:",
                                   .name = "Extension Firmware",
                                   .browse = "Open Extension Firmware",
                                   .filter = "Firmwares(*.zbin);;All Files(*)",
                                   .missing = "Specified custom firmware file is missing or not a regular file!"});
    set_text_color(usb_hint_, "red");
    usb_hint_->setWordWrap(true);
    usb_hint_->hide();
    auto *hint_and_flash = new QVBoxLayout;
    hint_and_flash->addWidget(usb_hint_);
    hint_and_flash->addWidget(button_flash_);
    form->addRow("", hint_and_flash);

    connect(extension_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { choose_firmware(); });
    connect(firmware_, &FirmwareChooser::changed, this, &ExtensionPage::update_ui_state);
    connect(button_flash_, &QPushButton::clicked, this, &ExtensionPage::extension_firmware_save_clicked);
    refresh({});
}

void ExtensionPage::refresh(const LatestFirmwares::Table &firmwares) {
    firmware_->set_published(firmwares);
    if (const QString shown = extension_->currentData().toString(); !shown.isEmpty())
        chosen_ = shown;
    {
        std::vector<std::tuple<QString, QString, QString>> extensions; // text, UID of the master, url part
        for (const auto &info : inventory().get_extension_infos()) {
            const auto master = info->master_info.lock();
            if (master && info->extension_type == QuorbMaster::EXTENSION_TYPE_WIFI2)
                extensions.emplace_back(info->get_combo_item(), master->uid, info->url_part);
        }
        std::ranges::sort(extensions);
        const QSignalBlocker silent(extension_);
        extension_->clear();
        for (const auto &[text, master_uid, url_part] : extensions) {
            extension_->addItem(text, master_uid);
            extension_->setItemData(extension_->count() - 1, url_part, URL_PART_ROLE);
        }
        if (extensions.empty())
            extension_->addItem(NO_EXTENSION);
        // See QuorbletPage::refresh.
        extension_->setCurrentIndex(extensions.empty() ? 0 : extension_->findData(chosen_));
    }
    update_ui_state();
}

void ExtensionPage::tab_opened() {
    if (extension_->currentIndex() < 0 && !firmware_->has_file())
        extension_->setCurrentIndex(0);
    choose_firmware();
}

bool ExtensionPage::has_extension() const {
    return extension_->currentText() != NO_EXTENSION;
}

void ExtensionPage::show_extension(const QString &master_uid) {
    const int index = extension_->findData(master_uid);
    if (index < 0)
        return;
    extension_->setCurrentIndex(index);
    firmware_->forget_choice();
    choose_firmware(false);
}

void ExtensionPage::choose_firmware(bool keep_custom) {
    if (keep_custom && firmware_->has_file())
        firmware_->choose_custom();
    else
        firmware_->choose(extension_->currentData(URL_PART_ROLE).toString());
}

std::shared_ptr<DeviceInfo> ExtensionPage::master() const {
    return inventory().get_device_info(extension_->currentData().toString());
}

void ExtensionPage::update_ui_state() {
    const auto master = std::dynamic_pointer_cast<QuorbMasterInfo>(this->master());
    const bool has_usb = master && master->connection_type.get() == QuorbMaster::CONNECTION_TYPE_USB;
    extension_->setEnabled(has_extension());
    usb_hint_->setVisible(master && !has_usb);
    button_flash_->setEnabled(has_usb && firmware_->is_complete());
}

void ExtensionPage::extension_firmware_save_clicked() {
    const auto info = master();
    const auto *tab = dynamic_cast<const DeviceTab<QuorbMaster> *>(info ? info->plugin.data() : nullptr);
    if (!tab)
        return tasks_.show_failure({TITLE, "Error during Extension flashing: Could not find choosen Master Quorb"});

    tasks_.run([choice = firmware_->choice(), master = tab->device](FlashTask &task) -> TaskReport {
        const FirmwareSource source{"extensions/%1/extension_%1_firmware_%2.zbin", "%1 Extension firmware %2"};
        const QByteArray firmware = choice.obtain(task, source, {TITLE, "Could not read firmware file"});
        if (choice.is_custom())
            check_format(firmware);
        task.begin_writing();
        task.reset("Connecting to bootloader", 0);
        try {
            ESPFlash(master, task).flash(firmware);
            master.reset();
        } catch (const std::exception &error) {
            throw TaskFailure(TITLE, QString("Error during Extension flashing: %1").arg(error.what()));
        }

        const QString restart = "\nMaster Quorb will now restart automatically.";
        if (choice.is_custom())
            return {TITLE, "Successfully flashed Extension firmware." + restart};
        return {TITLE, QString("Successfully flashed %1 Extension firmware %2.")
                               .arg(choice.display_name, get_version_string(choice.version)) +
                           restart};
    });
}
