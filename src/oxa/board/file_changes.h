#pragma once

#include "oxa/board/script_runner.h"

namespace oxa {

// Replaces a file as a whole, or leaves it as it was, and keeps its owner and, of its permissions, those that are
// allowed. Those given are for a new one, which is root's. Throws FileError.
void write_file(const Session &session, const ScriptRunner &scripts, const QString &path, const QByteArray &data,
                int permissions, int allowed = 0777);

// Directories go with all that is in them. What doesn't exist is no failure.
void remove_files(const ScriptRunner &scripts, const QStringList &files, const QStringList &directories = {},
                  int user = ROOT);

} // namespace oxa
