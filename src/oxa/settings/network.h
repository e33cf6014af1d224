#pragma once

#include "oxa/settings/settings_page.h"

namespace oxa {

// How the board reaches the network, by cable and without.
class OXATabSettingsNetwork final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsNetwork(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
