#pragma once

#include "oxa/oxa_tab.h"

namespace oxa {

// What can be configured on the board.
class OXATabSettings final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabSettings(const BoardContext &board);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
