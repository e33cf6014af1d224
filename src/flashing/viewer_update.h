#pragma once

#include "core/version.h"
#include "flashing/flash_tasks.h"

// A package of this program.
struct ViewerPackage {
    QUrl url;
    QString version; // "2.4.21"
};

// The one of that version, for the way in which this copy was installed (get_package_type()). Asks where the package's
// builder has another version. An empty URL ends the update. For a task.
ViewerPackage get_quorbv_download_url(FlashTask &task, const std::optional<QString> &package_type,
                                      const Version &version);
