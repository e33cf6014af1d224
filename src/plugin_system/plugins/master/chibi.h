#pragma once

#include "plugin_system/plugins/master/bus.h"
#include "plugin_system/plugins/master/extension_page.h"

class QLabel;
class QSpinBox;

namespace master {

// Settings of the short-range radio, whose master and slaves identify each other by their addresses.
class Chibi final : public ExtensionPage {
public:
    Chibi(PluginBase &tab, const QuorbMaster &master);

private:
    struct Settings;

    void show_settings(const Settings &settings);
    void offer_channels(int preferred);
    std::function<SaveResult()> prepare_save() override;

    QLabel *signal_strength_;
    QSpinBox *address_;
    QComboBox *frequency_, *channel_, *role_;
    QSpinBox *master_address_;
    SlaveListEdit *slaves_;
};

} // namespace master
