#include "oxa/settings/date_time.h"

namespace oxa {

OXATabSettingsDateTime::OXATabSettingsDateTime(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services) {}

void OXATabSettingsDateTime::tab_on_focus() {}

void OXATabSettingsDateTime::tab_off_focus() {}

} // namespace oxa
