#pragma once

#include "core/version.h"
#include "flashing/flash_tasks.h"

// Where this program's own package of that version is, for the way in which this copy was installed
// (get_package_type()). Asks where the package's builder has another version. An empty URL ends the update. For a task.
QUrl get_quorbv_download_url(FlashTask &task, const std::optional<QString> &package_type, const Version &version);
