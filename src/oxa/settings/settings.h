#pragma once

#include "oxa/settings/settings_page.h"

namespace oxa {

// The board's settings, one page per topic. The pages are created once the board has answered which services are on.
class OXATabSettings final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabSettings(const BoardContext &board);

    void tab_on_focus() override;
    void tab_off_focus() override { focus_->set_focus(false); }

private:
    void check_services();
    void show_pages(const ServiceState &services);

    QLabel *const discovering_;
    QTabWidget *const pages_;
    FocusRouter *const focus_;
    bool checking_ = false;
};

} // namespace oxa
