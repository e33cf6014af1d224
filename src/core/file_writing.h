#pragma once

#include <optional>

#include <QFileDevice>

// Gives a file new content, all of it or none: when the disk is full, the old file stays. Returns what went wrong.
[[nodiscard]] std::optional<QString> replace_file(const QString &path, const QByteArray &content,
                                                  QIODevice::OpenMode mode = {},
                                                  std::optional<QFileDevice::Permissions> permissions = {});

// From now on, a file at its size limit and a closed console are errors to go on with. At first they end the program.
void survive_write_errors();
