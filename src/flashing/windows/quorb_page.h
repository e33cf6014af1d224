#pragma once

#include <QPushButton>

#include "core/serial_ports.h"
#include "flashing/windows/firmware_chooser.h"

// "Quorb" tab. Flashes main boards, which are serial ports of this computer while they are in their bootloader.
class QuorbPage final : public QWidget {
    Q_OBJECT

public:
    explicit QuorbPage(FlashTasks &tasks);

    void refresh(const LatestFirmwares::Table &firmwares) { firmware_->set_published(firmwares); }
    void show_quorb(const QString &url_part);

private:
    void refresh_serial_ports();
    void update_ui_state();
    void firmware_save_clicked();

    FlashTasks &tasks_;
    std::vector<SerialPort> ports_; // offered by port_, after "Select..." and a separator
    QComboBox *const port_;
    QPushButton *const button_refresh_;
    FirmwareChooser *firmware_;
    QPushButton *const button_flash_;
};
