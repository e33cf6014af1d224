#include "flashing/firmware_archive.h"

#include <stdexcept>

#include "core/zip_reader.h"

constexpr int MAX_SIZE = 16 << 20; // of all members together; no device takes as much

std::vector<ArchiveMember> read_zip(const QByteArray &archive) {
    ZipReader zip(archive);
    std::vector<ArchiveMember> members;
    for (int left = MAX_SIZE; zip.next(); left -= members.back().data.size())
        members.push_back({zip.name(), zip.read(left)});
    if (members.empty())
        throw std::runtime_error("The file is not a zip file");
    return members;
}
