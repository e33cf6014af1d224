#pragma once

#include "plugin_system/plugins/master/extension_page.h"

class QComboBox;
class QLabel;
class QSpinBox;

namespace master {

class SlaveListEdit;

// Settings of the RS485 bus, whose master has the address 0.
class RS485 final : public ExtensionPage {
public:
    RS485(PluginBase &tab, const QuorbMaster &master);

private:
    std::function<SaveResult()> prepare_save() override;

    QComboBox *role_;
    QSpinBox *speed_;
    QComboBox *parity_;
    QSpinBox *stop_bits_, *address_;
    SlaveListEdit *slaves_;
    QLabel *crc_errors_;
};

} // namespace master
