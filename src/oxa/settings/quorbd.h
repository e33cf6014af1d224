#pragma once

#include "oxa/settings/settings_page.h"

namespace oxa {

// The settings of the Quorb Daemon on the board.
class OXATabSettingsQuorbd final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsQuorbd(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
