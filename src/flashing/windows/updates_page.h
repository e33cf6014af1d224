#pragma once

#include <QLabel>
#include <QPointer>
#include <QPushButton>

#include "flashing/flash_tasks.h"
#include "flashing/update_search.h"
#include "flashing/viewer_update.h"
#include "flashing/windows/update_tree.h"

// What is installed and what is published, and the ways to bring all of it up to date.
class UpdatesPage final : public QWidget {
    Q_OBJECT

public:
    UpdatesPage(FlashTasks &tasks, UpdateSearch &search);

    void refresh_update_tree_view();
    void set_connected(bool connected);
    // Asks the server, and tells the user if that fails.
    void search_for_updates();
    void end_search(const UpdateSearch::Result &result); // if the user is waiting for it

private:
    void auto_update_quorblets();
    void update_viewer();
    void save_viewer(const ViewerPackage &package);

    FlashTasks &tasks_;
    UpdateSearch &search_;
    UpdateTree *const tree_;
    QLabel *const download_hint_;
    QPushButton *const button_search_;
    QPushButton *const button_auto_update_;
    QPointer<ProgressDialog> searching_;
    bool connected_ = false;
};
