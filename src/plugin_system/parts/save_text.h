#pragma once

#include <functional>

#include <QByteArray>
#include <QString>

class QObject;

// Writes a text, which may be long, to a file that the user has chosen, and tells if that fails. Both the making and
// the writing happen beside the window. on_end is called in any case, unless context dies before that.
void save_text(QObject *context, const QString &path, std::function<QByteArray()> make_text, const QString &error_title,
               std::function<void()> on_end);
