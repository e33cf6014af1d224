#include "save_and_tell.h"

#include "core/async_call.h"
#include "plugin_system/main_window_services.h"

namespace master {

void save_and_tell(QObject *context, const SaveTexts &texts, std::function<bool()> write_and_compare) {
    async_call(
        context, std::move(write_and_compare),
        [texts](bool saved) {
            if (saved)
                show_information(texts.title, texts.saved);
            else
                show_error(texts.title, texts.not_saved);
        },
        [texts] { show_error(texts.title, texts.not_saved); });
}

} // namespace master
