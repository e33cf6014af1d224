#include "main_window/save_with_stamp.h"

#include <QDateTime>
#include <QDir>
#include <QLocale>

#include "core/file_writing.h"
#include "core/resources.h"
#include "plugin_system/messages.h"
#include "widgets/utilities.h"

void save_with_stamp(QWidget *parent, const QString &title, const QString &name, const QByteArray &report,
                     const QString &failure, QIODevice::OpenMode mode) {
    const QString stamp = QLocale::c().toString(QDateTime::currentDateTime(), "yyyy-MM-dd_HH-mm-ss");
    const QString proposal = QDir::toNativeSeparators(get_home_path() + '/' + name.arg(stamp));
    const QString path = get_save_file_name(parent, title, proposal);
    if (path.isEmpty())
        return;
    if (const auto error = replace_file(path, report, mode))
        show_error(title, failure + "\n\n" + *error, parent);
}
