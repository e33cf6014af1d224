#include "core/zip_reader.h"

#include <stdexcept>

#include <archive.h>
#include <archive_entry.h>

ZipReader::ZipReader() : reader_(archive_read_new(), archive_read_free) {
    check(archive_read_support_format_zip_seekable(reader_.get()));
}

ZipReader::ZipReader(const QByteArray &archive) : ZipReader() {
    check(archive_read_open_memory(reader_.get(), archive.constData(), size_t(archive.size())));
}

ZipReader::ZipReader(const QFile &file) : ZipReader() {
    check(archive_read_open_fd(reader_.get(), file.handle(), 1 << 16));
}

long ZipReader::check(long result, long worst) const {
    if (result < worst) {
        const char *text = archive_error_string(reader_.get());
        throw std::runtime_error(text ? text : "Damaged archive");
    }
    return result;
}

bool ZipReader::next() {
    do { // warnings don't matter here, e.g. about a name that can't be represented on this system
        if (check(archive_read_next_header(reader_.get(), &entry_), ARCHIVE_WARN) == ARCHIVE_EOF)
            return false;
    } while (archive_entry_filetype(entry_) == AE_IFDIR);
    return true;
}

QString ZipReader::name() const {
    const char *name = archive_entry_pathname_utf8(entry_);
    return QString::fromUtf8(name ? name : archive_entry_pathname(entry_));
}

QByteArray ZipReader::read(int max_size) {
    QByteArray data;
    char block[16384];
    while (const long size = check(archive_read_data(reader_.get(), block, sizeof block))) {
        if (size > max_size - data.size())
            throw std::runtime_error("A file in the archive is too large");
        data.append(block, int(size));
    }
    return data;
}
