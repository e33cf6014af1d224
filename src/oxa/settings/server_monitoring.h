#pragma once

#include "oxa/settings/settings_page.h"

namespace oxa {

// What the board watches over, and whom it tells.
class OXATabSettingsServerMonitoring final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsServerMonitoring(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
