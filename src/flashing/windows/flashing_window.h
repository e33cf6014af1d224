#pragma once

#include "flashing/update_search.h"
#include "widgets/tool_window.h"

// Interface of the "Updates / Flashing" window for the main window.
class FlashingWindow : public ToolWindow {
    Q_OBJECT

public:
    using ToolWindow::ToolWindow;

    virtual void fw_versions_fetched(const UpdateSearch::Result &result) = 0; // the inventory is already updated

    virtual void show_updates() = 0;
    virtual void show_quorb_update(const QString &url_part) = 0;
    virtual void show_quorblet_update(const QString &parent_uid, const QString &port) = 0;
    virtual void show_extension_update(const QString &master_uid) = 0;

    // Must be called before disconnecting. Ends the running task, but lets it finish writing to a device.
    virtual void finish_flashing() = 0;

signals:
    // While running is true, the main window opens no tabs: a device that restarts isn't a new one.
    void flashing(bool running);
};
