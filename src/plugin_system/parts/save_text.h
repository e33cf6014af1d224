#pragma once

#include <functional>

#include <QByteArray>
#include <QString>

class QObject;

struct SaveDialog {
    QString title, proposed_path, filter = {};
};

// Asks for a file name, saves a text there, and tells the user if that fails. make_text and the write run on another
// thread, since the text may be long. If page is destroyed meanwhile, e.g. because its device is unplugged, the text is
// still saved, but on_chosen and on_end aren't called.
void save_text(QObject *page, const SaveDialog &dialog, std::function<QByteArray()> make_text,
               const std::function<void(const QString &path)> &on_chosen, std::function<void()> on_end);
