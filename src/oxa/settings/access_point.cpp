#include "oxa/settings/access_point.h"

namespace oxa {

OXATabSettingsAP::OXATabSettingsAP(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services) {}

void OXATabSettingsAP::tab_on_focus() {}

void OXATabSettingsAP::tab_off_focus() {}

} // namespace oxa
