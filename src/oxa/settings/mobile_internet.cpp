#include "oxa/settings/mobile_internet.h"

namespace oxa {

OXATabSettingsMobileInternet::OXATabSettingsMobileInternet(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services) {}

void OXATabSettingsMobileInternet::tab_on_focus() {}

void OXATabSettingsMobileInternet::tab_off_focus() {}

} // namespace oxa
