#pragma once

#include "oxa/oxa_tab.h"

namespace oxa {

// The board's load, live: processors, memory, disks, network and processes.
class OXATabOverview final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabOverview(const BoardContext &board);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
