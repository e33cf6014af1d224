#pragma once

#include "oxa/oxa_tab.h"

namespace oxa {

// What is installed on the board, in which versions.
class OXATabVersions final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabVersions(const BoardContext &board);

    void tab_on_focus() override;
    void tab_off_focus() override;
};

} // namespace oxa
