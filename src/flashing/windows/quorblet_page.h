#pragma once

#include <QLineEdit>
#include <QPushButton>

#include "flashing/module_access.h"
#include "flashing/windows/firmware_chooser.h"

// "Quorblet" tab. Flashes a module, and reads and writes its UID.
class QuorbletPage final : public QWidget {
    Q_OBJECT

public:
    explicit QuorbletPage(FlashTasks &tasks);

    void refresh(const LatestFirmwares::Table &plugins);
    void show_quorblet(const QString &parent_uid, const QString &port);
    bool has_parent() const;
    void tab_opened(); // selects the first module if none is selected, unless a custom file is meant for another one

private:
    struct Selection {
        QString parent, port, module;
        bool operator==(const Selection &) const = default;
    };
    Selection selection() const;
    void fill_parents();
    void fill_ports(const Selection &chosen);  // selects the first module if chosen is empty
    void show_module(bool keep_custom = true); // selects its plugin, and shows its UID
    void update_ui_state();

    std::shared_ptr<DeviceInfo> parent() const;
    std::shared_ptr<DeviceInfo> module() const;
    std::optional<ModuleAccess> module_access() const;

    void plugin_save_clicked();
    void uid_load_clicked();
    void uid_save_clicked();

    FlashTasks &tasks_;
    QComboBox *const parent_;
    QComboBox *const port_;
    FirmwareChooser *plugin_;
    QPushButton *const button_flash_;
    QLineEdit *const uid_;
    QPushButton *const button_uid_load_;
    QPushButton *const button_uid_save_;
    Selection chosen_; // kept while the module is missing, e.g. because its board restarts
};
