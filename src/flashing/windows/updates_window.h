#pragma once

#include <QTabWidget>

#include "flashing/flash_tasks.h"
#include "flashing/windows/flashing_window.h"

class ExtensionPage;
class QuorbPage;
class QuorbletPage;
class UpdatesPage;

// Lists available updates, and flashes devices.
class UpdatesWindow final : public FlashingWindow {
public:
    UpdatesWindow(QWidget *parent, UpdateSearch &search);

    void refresh() override;
    void set_ipcon_available(bool available) override;
    void fw_versions_fetched(const UpdateSearch::Result &result) override;

    void show_updates() override;
    void show_quorb_update(const QString &url_part) override;
    void show_quorblet_update(const QString &parent_uid, const QString &port) override;
    void show_extension_update(const QString &master_uid) override;
    void finish_flashing() override { tasks_.finish(); }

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
