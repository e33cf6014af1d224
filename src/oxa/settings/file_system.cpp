#include "oxa/settings/file_system.h"

namespace oxa {

OXATabSettingsFileSystem::OXATabSettingsFileSystem(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services) {}

void OXATabSettingsFileSystem::tab_on_focus() {}

void OXATabSettingsFileSystem::tab_off_focus() {}

} // namespace oxa
