#include "flashing/firmware_archive.h"

#include <limits>
#include <stdexcept>

#include "core/zip_reader.h"

std::vector<ArchiveMember> read_zip(const QByteArray &archive) {
    ZipReader zip(archive);
    std::vector<ArchiveMember> members;
    while (zip.next())
        members.push_back({zip.name(), zip.read(std::numeric_limits<int>::max())});
    if (members.empty())
        throw std::runtime_error("File is not a zip file");
    return members;
}
