#pragma once

#include "flashing/update_search.h"
#include "widgets/tool_window.h"

// The "Updates / Flashing" window, as the main window uses it.
class FlashingWindow : public ToolWindow {
    Q_OBJECT

public:
    using ToolWindow::ToolWindow;

    virtual void fw_versions_fetched(const UpdateSearch::Result &result) = 0; // the inventory has them already

    virtual void show_updates() = 0;
    virtual void show_quorb_update(const QString &url_part) = 0;
    virtual void show_quorblet_update(const QString &parent_uid, const QString &port) = 0;
    virtual void show_extension_update(const QString &master_uid) = 0;

    // Before the program disconnects: waits until no device is half written any more.
    virtual void finish_flashing() = 0;

signals:
    // Devices that restart while they are flashed have to wait until they are taken for new ones.
    void flashing(bool running);
};
