#pragma once

#include "core/version.h"
#include "flashing/flash_tasks.h"

// A package of this program.
struct ViewerPackage {
    QUrl url;
    QString version; // "2.4.21"
};

// Returns the package of this version that matches how this program was installed (get_package_type()). Asks the user
// if the AUR has another version, or can't be queried. Returns an empty URL if the user declines. Call it in a task.
ViewerPackage get_quorbv_download_url(FlashTask &task, const std::optional<QString> &package_type,
                                      const Version &version);
