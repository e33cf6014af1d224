#include "oxa/settings/openhab.h"

namespace oxa {

OXATabSettingsOpenHAB::OXATabSettingsOpenHAB(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services) {}

void OXATabSettingsOpenHAB::tab_on_focus() {}

void OXATabSettingsOpenHAB::tab_off_focus() {}

} // namespace oxa
