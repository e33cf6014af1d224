#include "oxa/settings/network.h"

namespace oxa {

OXATabSettingsNetwork::OXATabSettingsNetwork(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services) {}

void OXATabSettingsNetwork::tab_on_focus() {}

void OXATabSettingsNetwork::tab_off_focus() {}

} // namespace oxa
