#include "extension_page.h"

#include <stdexcept>

#include "plugin_system/main_window_services.h"
#include "widgets/controls.h"

namespace master {

ExtensionPage::ExtensionPage(PluginBase &tab, const QuorbMaster &master, const QString &save_button_text,
                             const QString &failure_text)
    : tab(tab),
      master(master),
      save_button(named(new QPushButton(save_button_text), save_button_text)),
      texts_{"Configuration",
             "Successfully saved configuration.\nNew configuration will be used after reset of the Master Quorb.",
             failure_text} {
    save_button->setEnabled(false);
    connect(save_button, &QPushButton::clicked, this, [this] { save(); });
}

void ExtensionPage::save() {
    try {
        save_and_tell(this, texts_, prepare_save());
    } catch (const std::invalid_argument &error) {
        show_error(texts_.title, error.what());
    } catch (const std::out_of_range &) { // a value that the device can't take
        show_error(texts_.title, texts_.not_saved);
    }
}

} // namespace master
