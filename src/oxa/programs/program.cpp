#include "oxa/programs/program.h"

namespace oxa {

OXATabProgram::OXATabProgram(const BoardContext &board) : OXATab(board) {}

void OXATabProgram::tab_on_focus() {}

void OXATabProgram::tab_off_focus() {}

} // namespace oxa
