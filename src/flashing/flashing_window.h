#pragma once

#include <functional>
#include <variant>

#include "core/inventory.h"
#include "widgets/tool_window.h"

// The "Updates / Flashing" window, as the main window uses it.
class FlashingWindow : public ToolWindow {
public:
    using ToolWindow::ToolWindow;

    virtual void show_updates() = 0;
    virtual void show_quorb_update(const QString &url_part) = 0;
    virtual void show_quorblet_update(const QString &parent_uid, const QString &port) = 0;
    virtual void show_extension_update(const QString &master_uid) = 0;
};

// Asks the maker's server for the published versions, at once and then every hour.
class UpdateSearch {
public:
    // What an attempt brought: the versions, or the code of an error.
    enum Error { DOWNLOAD_FAILED = 1, WILL_RETRY = 6 }; // any other code: the server's list is malformed
    using Result = std::variant<int, LatestFirmwares>;

    virtual ~UpdateSearch() = default; // ends the search, and waits for that
    virtual void start() = 0;
    virtual void stop() = 0;
};
