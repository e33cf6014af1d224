#pragma once

#include <QTabWidget>

#include "flashing/flash_tasks.h"
#include "flashing/update_search.h"
#include "widgets/tool_window.h"

class ExtensionPage;
class QuorbPage;
class QuorbletPage;
class UpdatesPage;

// Lists available updates, and flashes devices.
class UpdatesWindow final : public ToolWindow {
    Q_OBJECT

public:
    UpdatesWindow(QWidget *parent, UpdateSearch &search);

    void refresh() override;
    void set_ipcon_available(bool available) override;
    void fw_versions_fetched(const UpdateSearch::Result &result); // the inventory is already updated

    void show_updates();
    void show_quorb_update(const QString &url_part);
    void show_quorblet_update(const QString &parent_uid, const QString &port);
    void show_extension_update(const QString &master_uid);

    // Must be called before disconnecting. Ends the running task, but lets it finish writing to a device.
    void finish_flashing() { tasks_.finish(); }

signals:
    // While running is true, the main window opens no tabs: a device that restarts isn't a new one.
    void flashing(bool running);

private:
    void update_ui_state();

    FlashTasks tasks_{this};
    QTabWidget *const tab_widget_;
    UpdatesPage *const updates_;
    QuorbPage *const quorb_;
    QuorbletPage *const quorblet_;
    ExtensionPage *const extension_;
    bool connected_ = false;
};
