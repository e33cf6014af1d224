#pragma once

#include "oxa/settings/settings_page.h"

namespace oxa {

// The board's way into the internet by a mobile network.
class OXATabSettingsMobileInternet final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsMobileInternet(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
