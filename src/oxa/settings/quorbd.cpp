#include "oxa/settings/quorbd.h"

namespace oxa {

OXATabSettingsQuorbd::OXATabSettingsQuorbd(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services) {}

void OXATabSettingsQuorbd::tab_on_focus() {}

void OXATabSettingsQuorbd::tab_off_focus() {}

} // namespace oxa
