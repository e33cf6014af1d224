#pragma once

#include "plugin_system/plugins/master/bus.h"
#include "plugin_system/plugins/master/extension_page.h"

class QLabel;

namespace master {

// Settings of the RS485 bus, whose master has the address 0.
class RS485 final : public ExtensionPage {
public:
    RS485(PluginBase &tab, const QuorbMaster &master);

private:
    std::function<SaveResult()> prepare_save() override;

    const RS485Fields fields_;
    QLabel *crc_errors_;
};

} // namespace master
