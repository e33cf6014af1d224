#pragma once

#include <array>

#include "oxa/settings/settings_page.h"

class QCheckBox;
class QPushButton;

namespace oxa {

// The page for the board's optional services. Changes take effect when the board restarts.
class OXATabSettingsServices final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsServices(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override {}

private:
    void enable_supported();
    void save();

    std::array<QCheckBox *, 8> switches_;
    QPushButton *const button_save_;
    std::unique_ptr<MainWindowLock> lock_;
};

} // namespace oxa
