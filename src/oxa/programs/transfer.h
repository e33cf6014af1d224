#pragma once

#include <QString>

namespace oxa {

// A file that is copied between here and a program on the board.
struct Transfer {
    QString source;
    QString target; // relative to the folder that it comes to, with "/" on all platforms
};
using Upload = Transfer;   // from a file here into the program's folder "bin"
using Download = Transfer; // from a file relative to "bin" or "log" to the user's folder

} // namespace oxa
