#pragma once

#include <functional>

#include <QMessageBox>

#include "core/failure.h"

// Message boxes. They don't wait for the user, so the caller lives on. Without a parent they stand over the main
// window. What a dialog tells needs it as the parent: over the window behind it a message may get no key presses.
void show_error(const QString &title, const QString &text, Qt::TextFormat format = Qt::PlainText,
                QWidget *parent = nullptr);
void show_warning(const QString &title, const QString &text, QWidget *parent = nullptr);
void show_information(const QString &title, const QString &text, Qt::TextFormat format = Qt::PlainText,
                      QWidget *parent = nullptr);

// For jobs: an error with the reason behind the text "Could not start program [Blink]".
std::function<void(const Failure &)> tell_failure(const QString &title, const QString &text, QWidget *parent = nullptr);

// Asks before something that can't be undone, so the default is the refusal. on_yes and on_no run later, unless the
// parent is gone. The buttons are Ok and Cancel, or Yes and No.
QMessageBox *ask(QWidget *parent, const QString &title, const QString &text, std::function<void()> on_yes,
                 QMessageBox::StandardButtons buttons = QMessageBox::Ok | QMessageBox::Cancel,
                 std::function<void()> on_no = {});
