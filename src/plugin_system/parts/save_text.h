#pragma once

#include <functional>

#include <QByteArray>
#include <QString>

class QObject;

struct SaveDialog {
    QString title, proposed_path, filter = {};
};

// Asks for a file, writes a text there, which may be long, and tells if that fails. Both the making and the writing
// happen beside the window. The page that shows the text may go while the user chooses, because its device is
// unplugged: the text is saved all the same, only on_chosen and on_end aren't called.
void save_text(QObject *page, const SaveDialog &dialog, std::function<QByteArray()> make_text,
               const std::function<void(const QString &path)> &on_chosen, std::function<void()> on_end);
