#pragma once

#include <QPixmap>
#include <QStringList>
#include <QWidget>

class QAbstractItemView;
class QFrame;

// Load a picture from the resource files. The pixmap is null if the file is missing.
QPixmap load_pixmap(const QString &path);
QPixmap load_masked_pixmap(const QString &path); // with the colour (255, 0, 240) made transparent

// Open the platform's file dialogs. Paths have native separators, and are empty if the user cancels or the parent is
// destroyed. Events are processed meanwhile, so the caller may be destroyed, too: check a QPointer to it.
QString get_open_file_name(QWidget *parent, const QString &caption, const QString &directory,
                           const QString &filter = {});
QStringList get_open_file_names(QWidget *parent, const QString &caption, const QString &directory,
                                const QString &filter = {});
QString get_save_file_name(QWidget *parent, const QString &caption, const QString &path, const QString &filter = {});
QString get_existing_directory(QWidget *parent, const QString &caption, const QString &directory);

QFrame *make_line(); // horizontal

// Does nothing if the style sheet is unchanged, since setting one is slow.
void set_style(QWidget *widget, const QString &style_sheet);

// For lists whose rows open something. Lets only a double click or the Enter key do so, even on desktops where a single
// click is enough: there, the second click would hit whatever has just opened under the mouse.
void open_by_double_click(QAbstractItemView *view);

// Shows a window, or restores and raises it if it is minimised or behind others.
void bring_to_front(QWidget *window);

// Returns flags for windows that stay open beside the main window, so that they don't disappear behind it on macOS.
Qt::WindowFlags get_modeless_dialog_flags(Qt::WindowFlags default_flags = {});
