#pragma once

#include <QIODevice>
#include <QWidget>

// Lets the user save a report. The dialog proposes name in the home directory, with "%1" replaced by the current time.
// If saving fails, the error message begins with the text in failure.
void save_with_stamp(QWidget *parent, const QString &title, const QString &name, const QByteArray &report,
                     const QString &failure, QIODevice::OpenMode mode = {});
