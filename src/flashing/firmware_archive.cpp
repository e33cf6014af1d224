#include "flashing/firmware_archive.h"

#include <memory>
#include <stdexcept>

#include <archive.h>
#include <archive_entry.h>

std::vector<ArchiveMember> read_zip(const QByteArray &archive) {
    const std::unique_ptr<struct archive, decltype(&archive_read_free)> reader(archive_read_new(), archive_read_free);
    const auto check = [&](la_ssize_t result) {
        if (result < ARCHIVE_OK) {
            const char *text = archive_error_string(reader.get());
            throw std::runtime_error(text ? text : "Damaged archive");
        }
        return result;
    };
    // Members come in the order in which they lie in the file.
    check(archive_read_support_format_zip_seekable(reader.get()));
    check(archive_read_open_memory(reader.get(), archive.constData(), size_t(archive.size())));

    std::vector<ArchiveMember> members;
    archive_entry *entry;
    while (check(archive_read_next_header(reader.get(), &entry)) != ARCHIVE_EOF) {
        if (archive_entry_filetype(entry) == AE_IFDIR)
            continue;
        ArchiveMember member{QString::fromUtf8(archive_entry_pathname(entry)), {}};
        char block[16384];
        while (const la_ssize_t size = check(archive_read_data(reader.get(), block, sizeof block)))
            member.data.append(block, int(size));
        members.push_back(std::move(member));
    }
    if (members.empty())
        throw std::runtime_error("File is not a zip file");
    return members;
}
