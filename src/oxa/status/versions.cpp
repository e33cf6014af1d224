#include "oxa/status/versions.h"

namespace oxa {

OXATabVersions::OXATabVersions(const BoardContext &board) : OXATab(board) {}

void OXATabVersions::tab_on_focus() {}

void OXATabVersions::tab_off_focus() {}

} // namespace oxa
