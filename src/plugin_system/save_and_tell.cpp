#include "plugin_system/save_and_tell.h"

#include "core/async_call.h"
#include "plugin_system/main_window_services.h"

void save_and_tell(QObject *context, const SaveTexts &texts, std::function<SaveResult()> write_and_compare) {
    async_call(
        context, std::move(write_and_compare),
        [texts](const SaveResult &result) {
            if (result.saved)
                show_information(texts.title, result.text.isEmpty() ? texts.saved : result.text);
            else
                show_error(texts.title, result.text.isEmpty() ? texts.not_saved : result.text);
        },
        [texts] { show_error(texts.title, texts.not_saved); });
}
