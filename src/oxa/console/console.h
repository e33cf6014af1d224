#pragma once

#include "oxa/oxa_tab.h"

namespace oxa {

// A terminal on the board's serial port.
class OXATabConsole final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabConsole(const BoardContext &board);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
