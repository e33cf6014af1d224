#include "oxa/settings/server_monitoring.h"

namespace oxa {

OXATabSettingsServerMonitoring::OXATabSettingsServerMonitoring(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services) {}

void OXATabSettingsServerMonitoring::tab_on_focus() {}

void OXATabSettingsServerMonitoring::tab_off_focus() {}

} // namespace oxa
