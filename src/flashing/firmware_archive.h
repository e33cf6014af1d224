#pragma once

#include <vector>

#include <QByteArray>
#include <QString>

// File in a ZIP archive. ".zbin" files are ZIP archives.
struct ArchiveMember {
    QString name;
    QByteArray data;
};

// Returns all files of a ZIP archive, in its order. Throws std::runtime_error with the reason if the archive is invalid
// or incomplete.
std::vector<ArchiveMember> read_zip(const QByteArray &archive);
