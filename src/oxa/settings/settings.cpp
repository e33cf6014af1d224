#include "oxa/settings/settings.h"

namespace oxa {

OXATabSettings::OXATabSettings(const BoardContext &board) : OXATab(board) {}

void OXATabSettings::tab_on_focus() {}

void OXATabSettings::tab_off_focus() {}

} // namespace oxa
