#pragma once

#include "core/version.h"
#include "flashing/flash_tasks.h"

// Downloads a file and shows the progress in task. Throws TaskFailure with a message for the user. path is relative to
// the manufacturer's download server, name is shown to the user.
QByteArray download_file(FlashTask &task, const QString &path, const QString &name);

// Like download_file(), but saves to a file, which appears only when the download is complete.
void download_to_file(FlashTask &task, const QUrl &url, const QString &name, const QString &file);
