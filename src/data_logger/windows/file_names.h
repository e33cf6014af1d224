#pragma once

#include <QString>

// Appends the extension unless the file name already has it.
inline QString with_extension(const QString &file_name, const QString &extension) {
    return file_name.endsWith(extension, Qt::CaseInsensitive) ? file_name : file_name + extension;
}
