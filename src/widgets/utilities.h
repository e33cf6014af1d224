#pragma once

#include <QPixmap>
#include <QStringList>
#include <QWidget>

class QAbstractItemView;
class QFrame;

// Pictures from the resource files; empty when the file is missing.
QPixmap load_pixmap(const QString &path);
QPixmap load_masked_pixmap(const QString &path); // with the colour (255, 0, 240) made transparent

// The platform's file dialogs. Paths have its separators, and are empty when the user cancels or the parent goes.
// Events go on meanwhile, so the caller may be gone afterwards: test a QPointer to it.
QString get_open_file_name(QWidget *parent, const QString &caption, const QString &directory,
                           const QString &filter = {});
QStringList get_open_file_names(QWidget *parent, const QString &caption, const QString &directory,
                                const QString &filter = {});
QString get_save_file_name(QWidget *parent, const QString &caption, const QString &path, const QString &filter = {});
QString get_existing_directory(QWidget *parent, const QString &caption, const QString &directory);

QFrame *make_line(); // across a window

// Only if it is another one than before: setting a style sheet is slow.
void set_style(QWidget *widget, const QString &style_sheet);

// For lists whose rows open something: only a double click or the enter key does, even on a desktop where one click is
// enough. There the second one of a double click would press what has just opened under the mouse.
void open_by_double_click(QAbstractItemView *view);

// Shows a window, or brings it back from behind the others or from where it was minimised.
void bring_to_front(QWidget *window);

// For windows that stay open beside the main window; on macOS they would hide behind it.
Qt::WindowFlags get_modeless_dialog_flags(Qt::WindowFlags default_flags = {});
