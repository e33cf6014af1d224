#pragma once

#include <memory>

#include <QByteArray>
#include <QFile>
#include <QString>

struct archive;
struct archive_entry;

// The files in a ZIP archive, one after the other, in the order in which they lie in it:
//
//     ZipReader zip(file);
//     while (zip.next())
//         if (zip.name().endsWith(".class"))
//             examine(zip.read(MAX_SIZE));
//
// Throws std::runtime_error, with the cause as its text, for a damaged archive.
class ZipReader {
public:
    explicit ZipReader(const QByteArray &archive); // has to outlive this
    explicit ZipReader(const QFile &file);         // likewise, and open

    bool next(); // false at the end
    QString name() const;
    QByteArray read(int max_size); // throws if the present file is larger

private:
    ZipReader();
    long check(long result, long worst = 0) const;

    const std::unique_ptr<archive, int (*)(archive *)> reader_;
    archive_entry *entry_ = nullptr;
};
