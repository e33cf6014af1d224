#pragma once

#include "core/version.h"
#include "flashing/flash_tasks.h"

// What the maker's server offers, for the task that needs it. Each throws a TaskFailure that tells the user why there
// is none. The path is the file's on the download server.
QByteArray download_file(FlashTask &task, const QString &path, const QString &name);

// The file appears under its name when all of it is there.
void download_to_file(FlashTask &task, const QUrl &url, const QString &name, const QString &file);
