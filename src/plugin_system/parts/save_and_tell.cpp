#include "plugin_system/parts/save_and_tell.h"

#include <QDialog>

#include "plugin_system/messages.h"
#include "plugin_system/plugin_base.h"

void save_and_tell(PluginBase &tab, QObject *part, const SaveTexts &texts,
                   std::function<SaveResult()> write_and_compare) {
    auto *parent = qobject_cast<QDialog *>(part); // null for a form in the tab
    tab.queue_for(
        part, std::move(write_and_compare),
        [texts, parent](const SaveResult &result) {
            if (result.saved)
                show_information(texts.title, result.text.isEmpty() ? texts.saved : result.text, parent);
            else
                show_error(texts.title, result.text.isEmpty() ? texts.not_saved : result.text, parent);
            result.then();
        },
        OnFailure::ignore, [texts, parent] { show_error(texts.title, texts.not_saved, parent); });
}
