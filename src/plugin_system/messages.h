#pragma once

#include <functional>

#include <QMessageBox>

#include "core/failure.h"

// These open message boxes without waiting for the user. By default, the parent is the main window. Dialogs have to
// pass themselves as the parent, or the message box may get no key presses.
void show_error(const QString &title, const QString &text, QWidget *parent = nullptr,
                Qt::TextFormat format = Qt::PlainText);
void show_warning(const QString &title, const QString &text, QWidget *parent = nullptr);
void show_information(const QString &title, const QString &text, QWidget *parent = nullptr,
                      Qt::TextFormat format = Qt::PlainText);

// Returns an error callback for jobs. It shows text, such as "Could not start program [Blink]", and the reason.
std::function<void(const Failure &)> tell_failure(const QString &title, const QString &text, QWidget *parent = nullptr);

// Asks for confirmation of something that can't be undone, so the default button is the refusal. on_yes or on_no runs
// after the answer, unless parent has been destroyed. buttons are Ok and Cancel, or Yes and No.
QMessageBox *ask(QWidget *parent, const QString &title, const QString &text, std::function<void()> on_yes,
                 QMessageBox::StandardButtons buttons = QMessageBox::Ok | QMessageBox::Cancel,
                 std::function<void()> on_no = {});
