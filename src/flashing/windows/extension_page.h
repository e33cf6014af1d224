#pragma once

#include <QLabel>
#include <QPushButton>

#include "flashing/windows/firmware_chooser.h"

// "Extension" tab. Flashes WIFI 2.0 extensions through their Master Quorb.
class ExtensionPage final : public QWidget {
    Q_OBJECT

public:
    explicit ExtensionPage(FlashTasks &tasks);

    void refresh(const LatestFirmwares::Table &firmwares);
    void show_extension(const QString &master_uid);
    bool has_extension() const;
    void tab_opened(); // like QuorbletPage

private:
    void choose_firmware(bool keep_custom = true); // selects the firmware of the chosen extension
    void update_ui_state();
    void extension_firmware_save_clicked();
    std::shared_ptr<DeviceInfo> master() const;

    FlashTasks &tasks_;
    QComboBox *const extension_;
    FirmwareChooser *firmware_;
    QLabel *const usb_hint_;
    QPushButton *const button_flash_;
    QString chosen_; // UID of the extension's master; kept while the extension is missing, e.g. because it restarts
};
