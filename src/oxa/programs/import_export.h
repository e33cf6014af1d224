#pragma once

#include "oxa/oxa_tab.h"

namespace oxa {

// Programs as archives, and the board's logs.
class OXATabImportExport final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabImportExport(const BoardContext &board);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
