#include "plugin_system/parts/save_text.h"

#include <QDialog>
#include <QPointer>
#include <QSaveFile>

#include "core/file_writing.h"
#include "core/job.h"
#include "plugin_system/main_window_services.h"
#include "plugin_system/messages.h"
#include "widgets/utilities.h"

void save_text(QObject *page, const SaveDialog &dialog, std::function<QByteArray()> make_text,
               const std::function<void(const QString &path)> &on_chosen, std::function<void()> on_end) {
    const QPointer<QWidget> window = get_main_window()->widget();
    const QPointer<QWidget> parent = qobject_cast<QDialog *>(page); // null for a page of a tab
    const auto if_shown = [page = QPointer<QObject>(page)](const auto &f, const auto &...values) {
        if (page)
            f(values...);
    };
    const QString path = get_save_file_name(window, dialog.title, dialog.proposed_path, dialog.filter);
    if (path.isEmpty() || !window)
        return;
    if_shown(on_chosen, path);
    const QString error_title = dialog.title + " Error";
    if (QSaveFile file(path); !file.open(QIODevice::WriteOnly)) { // doesn't change the file yet
        show_error(error_title, QString("Could not open %1 for writing:\n\n%2").arg(path, file.errorString()), parent);
        return if_shown(on_end);
    }
    run_job(
        window, [path, make_text = std::move(make_text)] { return replace_file(path, make_text(), QIODevice::Text); },
        [path, parent, error_title, if_shown, on_end = std::move(on_end)](const std::optional<QString> &error) {
            if_shown(on_end);
            if (error)
                show_error(error_title, QString("Could not write to %1:\n\n%2").arg(path, *error), parent);
        });
}
