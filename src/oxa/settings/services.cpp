#include "oxa/settings/services.h"

namespace oxa {

OXATabSettingsServices::OXATabSettingsServices(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services) {}

void OXATabSettingsServices::tab_on_focus() {}

void OXATabSettingsServices::tab_off_focus() {}

} // namespace oxa
