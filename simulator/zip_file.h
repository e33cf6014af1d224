#pragma once

#include "flashing/firmware_archive.h"

// Returns a ZIP archive with these members, like the manufacturer's firmware files.
QByteArray zip_file(const std::vector<ArchiveMember> &members);
