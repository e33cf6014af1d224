#include "simulator/zip_file.h"

#include <archive.h>
#include <archive_entry.h>

QByteArray zip_file(const std::vector<ArchiveMember> &members) {
    QByteArray file(1 << 20, 0);
    size_t used = 0;
    archive *writer = archive_write_new();
    archive_write_set_format_zip(writer);
    archive_write_open_memory(writer, file.data(), size_t(file.size()), &used);
    for (const ArchiveMember &member : members) {
        archive_entry *entry = archive_entry_new();
        archive_entry_set_pathname(entry, member.name.toUtf8().constData());
        archive_entry_set_filetype(entry, AE_IFREG);
        archive_entry_set_perm(entry, 0644);
        archive_entry_set_size(entry, member.data.size());
        archive_write_header(writer, entry);
        archive_write_data(writer, member.data.constData(), size_t(member.data.size()));
        archive_entry_free(entry);
    }
    archive_write_free(writer);
    file.truncate(int(used));
    return file;
}
