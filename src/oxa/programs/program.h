#pragma once

#include "oxa/oxa_tab.h"

namespace oxa {

// The user's programs on the board.
class OXATabProgram final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabProgram(const BoardContext &board);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
