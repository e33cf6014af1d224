#pragma once

#include "oxa/settings/settings_page.h"

namespace oxa {

// The board as an access point for others.
class OXATabSettingsAP final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsAP(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
