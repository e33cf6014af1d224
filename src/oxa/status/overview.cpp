#include "oxa/status/overview.h"

namespace oxa {

OXATabOverview::OXATabOverview(const BoardContext &board) : OXATab(board) {}

void OXATabOverview::tab_on_focus() {}

void OXATabOverview::tab_off_focus() {}

} // namespace oxa
