#pragma once

#include "bindings/quorb_master.h"
#include "plugin_system/plugins/master/settings_form.h"

namespace master {

// The page of an extension in the Master's tab.
class ExtensionPage : public SettingsForm {
protected:
    ExtensionPage(PluginBase &tab, const QuorbMaster &master, const QString &save_button_text,
                  const QString &failure_text = "Could not save configuration.")
        : SettingsForm(tab, save_button_text,
                       {"Configuration",
                        "Successfully saved configuration.\n"
                        "New configuration will be used after reset of the Master Quorb.",
                        failure_text}),
          master(master) {}

    const QuorbMaster master;
};

} // namespace master
