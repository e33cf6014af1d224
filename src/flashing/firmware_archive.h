#pragma once

#include <vector>

#include <QByteArray>
#include <QString>

// A ".zbin" file is a ZIP archive.
struct ArchiveMember {
    QString name;
    QByteArray data;
};

// All files of the archive, in its order. Throws std::runtime_error, with the cause as its text, unless it is a whole
// ZIP archive.
std::vector<ArchiveMember> read_zip(const QByteArray &archive);
