#pragma once

#include "oxa/settings/settings_page.h"

namespace oxa {

// How much of its memory card the board uses.
class OXATabSettingsFileSystem final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsFileSystem(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
