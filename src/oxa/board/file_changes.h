#pragma once

#include "oxa/board/script_runner.h"

namespace oxa {

// Replaces a file atomically. An existing file keeps its owner, and its permissions masked with allowed. A new one
// belongs to root and gets the given permissions. Throws FileError.
void write_file(const Session &session, const ScriptRunner &scripts, const QString &path, const QByteArray &data,
                int permissions, int allowed = 0777);

// Deletes files, and directories with their contents. Missing ones are ignored.
void remove_files(const ScriptRunner &scripts, const QStringList &files, const QStringList &directories = {},
                  int user = ROOT);

} // namespace oxa
