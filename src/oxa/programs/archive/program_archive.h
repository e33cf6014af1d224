#pragma once

#include <vector>

#include "oxa/board/program.h"

namespace oxa {

// What a list tells of a program.
struct ListedProgram {
    QString identifier;
    ProgramOptions options;
    bool is_on_board = true;
};

// The board has restarted. A new tab is about to take the place of this one, and the user needs no other message.
struct SessionLost {};

std::vector<ListedProgram> list_programs(const Session &session); // throws SessionLost, too

// The programs in a file that was exported from a board. Throws for any other file.
std::vector<ListedProgram> read_program_archive(const QString &path);

} // namespace oxa
