#include "oxa/console/console.h"

namespace oxa {

OXATabConsole::OXATabConsole(const BoardContext &board) : OXATab(board) {}

void OXATabConsole::tab_on_focus() {}

void OXATabConsole::tab_off_focus() {}

} // namespace oxa
