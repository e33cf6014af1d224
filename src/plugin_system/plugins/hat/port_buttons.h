#pragma once

#include <QGroupBox>

class PluginBase;

namespace hat {

// The modules that are plugged into a board, one for each port. A click brings the module's tab to the front.
class PortButtons final : public QGroupBox {
public:
    explicit PortButtons(PluginBase &tab);
};

} // namespace hat
