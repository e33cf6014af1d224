#pragma once

#include <QString>

// Adds the extension to a name that the user chose without it.
inline QString with_extension(const QString &file_name, const QString &extension) {
    return file_name.endsWith(extension, Qt::CaseInsensitive) ? file_name : file_name + extension;
}
