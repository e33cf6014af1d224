#pragma once

#include "oxa/settings/settings_page.h"

namespace oxa {

// The configuration files of the home automation.
class OXATabSettingsOpenHAB final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsOpenHAB(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
