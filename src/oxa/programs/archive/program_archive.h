#pragma once

#include <vector>

#include "oxa/board/program.h"

namespace oxa {

struct ListedProgram {
    QString identifier;
    ProgramOptions options;
    bool is_on_board = true;
};

std::vector<ListedProgram> list_programs(const Session &session);

// Returns the programs in an archive that was exported from a board. Throws for any other file.
std::vector<ListedProgram> read_program_archive(const QString &path);

} // namespace oxa
