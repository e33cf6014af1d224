#pragma once

#include "bindings/quorb_master.h"
#include "plugin_system/parts/tab_dialog.h"

class QComboBox;

namespace master {

// Sets the types of the Master's extensions. Each extension stores its type itself, so a new one has none yet.
class ExtensionType final : public TabDialog {
public:
    ExtensionType(PluginBase &tab, const QuorbMaster &master);

private:
    void read_type();
    void save_type();

    const QuorbMaster master_;
    QComboBox *extension_, *type_;
    QPushButton *save_;
};

} // namespace master
