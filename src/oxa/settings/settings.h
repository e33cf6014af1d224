#pragma once

#include "oxa/settings/settings_page.h"

namespace oxa {

// What can be configured on the board, one page each. It first asks which services the board runs.
class OXATabSettings final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabSettings(const BoardContext &board);

    void tab_on_focus() override;
    void tab_off_focus() override;

private:
    void check_services();
    void show_pages(const ServiceState &services);

    QLabel *const discovering_;
    QTabWidget *const pages_;
    FocusRouter *const focus_;
    bool focused_ = false;
    bool checking_ = false;
};

} // namespace oxa
