#include "plugin_system/parts/save_text.h"

#include <QSaveFile>

#include "core/file_writing.h"
#include "core/job.h"
#include "plugin_system/messages.h"

void save_text(QObject *context, const QString &path, std::function<QByteArray()> make_text, const QString &error_title,
               std::function<void()> on_end) {
    if (QSaveFile file(path); !file.open(QIODevice::WriteOnly)) { // changes nothing yet
        show_error(error_title, QString("Could not open %1 for writing:\n\n%2").arg(path, file.errorString()));
        return on_end();
    }
    run_job(
        context, [path, make_text = std::move(make_text)] { return replace_file(path, make_text(), QIODevice::Text); },
        [path, error_title, on_end = std::move(on_end)](const std::optional<QString> &error) {
            on_end();
            if (error)
                show_error(error_title, QString("Could not write to %1:\n\n%2").arg(path, *error));
        });
}
