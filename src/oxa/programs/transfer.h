#pragma once

#include <QString>

namespace oxa {

// A file to be copied between this computer and a program on the board.
struct Transfer {
    QString source;
    QString target; // relative to the target folder, with "/" on all platforms
};
using Upload = Transfer;   // from a local file to the program's folder "bin"
using Download = Transfer; // from a file relative to the program's folder "bin" or "log" to a local folder

} // namespace oxa
