#pragma once

#include "oxa/oxa_tab.h"

namespace oxa {

// Page to export and import programs, and to read the board's logs.
class OXATabImportExport final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabImportExport(const BoardContext &board);

    void tab_on_focus() override { focus_->set_focus(true); }
    void tab_off_focus() override { focus_->set_focus(false); }

private:
    QTabWidget *const pages_;
    FocusRouter *const focus_;
};

} // namespace oxa
