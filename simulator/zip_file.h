#pragma once

#include "flashing/firmware_archive.h"

// A firmware file with these members, as the maker packs it.
QByteArray zip_file(const std::vector<ArchiveMember> &members);
