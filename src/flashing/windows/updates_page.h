#pragma once

#include <QLabel>
#include <QPointer>
#include <QPushButton>

#include "flashing/flash_tasks.h"
#include "flashing/update_search.h"
#include "flashing/viewer_update.h"
#include "flashing/windows/update_tree.h"

// "Updates" tab. Shows installed and published versions, and updates modules and this program.
class UpdatesPage final : public QWidget {
    Q_OBJECT

public:
    UpdatesPage(FlashTasks &tasks, UpdateSearch &search);

    void refresh_update_tree_view();
    void set_connected(bool connected);
    // Fetches the published versions, and shows an error if that fails.
    void search_for_updates();
    void end_search(const UpdateSearch::Result &result); // no-op unless the user is waiting for it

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
