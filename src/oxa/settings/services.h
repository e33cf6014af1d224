#pragma once

#include "oxa/settings/settings_page.h"

namespace oxa {

// The board's optional services.
class OXATabSettingsServices final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsServices(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
