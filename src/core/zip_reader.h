#pragma once

#include <memory>

#include <QByteArray>
#include <QFile>
#include <QString>

struct archive;
struct archive_entry;

// Reads the files in a ZIP archive one by one, in archive order:
//
//     ZipReader zip(file);
//     while (zip.next())
//         if (zip.name().endsWith(".class"))
//             examine(zip.read(MAX_SIZE));
//
// Throws std::runtime_error with the reason if the archive is damaged.
class ZipReader {
public:
    explicit ZipReader(const QByteArray &archive); // must outlive the reader
    explicit ZipReader(const QFile &file);         // must be open and outlive the reader

    bool next(); // false at the end
    QString name() const;
    QByteArray read(int max_size); // throws if the current file is larger

private:
    ZipReader();
    long check(long result, long worst = 0) const;

    const std::unique_ptr<archive, int (*)(archive *)> reader_;
    archive_entry *entry_ = nullptr;
};
