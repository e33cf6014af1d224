#pragma once

#include <QIODevice>
#include <QWidget>

// Lets the user save a report. The dialog proposes the name with the present time in place of "%1", in the home
// directory. A message that it failed begins with the given text.
void save_with_stamp(QWidget *parent, const QString &title, const QString &name, const QByteArray &report,
                     const QString &failure, QIODevice::OpenMode mode = {});
