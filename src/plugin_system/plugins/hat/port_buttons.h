#pragma once

#include <QGroupBox>

class PluginBase;

namespace hat {

// Shows the modules on a board's ports. A click on one opens its tab.
class PortButtons final : public QGroupBox {
public:
    explicit PortButtons(PluginBase &tab);
};

} // namespace hat
