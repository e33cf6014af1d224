#include "widgets/utilities.h"

#include <algorithm>

#include <QAbstractItemView>
#include <QBitmap>
#include <QDir>
#include <QFileDialog>
#include <QFrame>
#include <QGuiApplication>

#include "core/resources.h"

QPixmap load_pixmap(const QString &path) {
    const auto full_path = get_resources_path(path);
    return full_path ? QPixmap(*full_path) : QPixmap();
}

QPixmap load_masked_pixmap(const QString &path) {
    QPixmap pixmap = load_pixmap(path);
    if (!pixmap.isNull())
        pixmap.setMask(pixmap.createMaskFromColor(QColor(255, 0, 240)));
    return pixmap;
}

namespace {

// The dialog is a local variable of choose(), and may have opened a window of its own, such as the question whether to
// replace a file. A parent that is destroyed meanwhile would delete both. Therefore they are closed and detached first.
void detach_from_parent(QFileDialog &dialog) {
    for (QWidget *part : dialog.findChildren<QWidget *>()) {
        if (part->isWindow())
            part->close();
    }
    dialog.reject();
    dialog.setParent(nullptr);
}

// Opens a file dialog. path is the initial folder, or a file that the dialog proposes.
QStringList choose(QWidget *parent, const QString &caption, const QString &path, const QString &filter,
                   QFileDialog::FileMode mode, QFileDialog::AcceptMode accept = QFileDialog::AcceptOpen) {
    const QFileInfo start(path);
    QFileDialog dialog(parent, caption, start.isDir() ? path : start.absolutePath(), filter);
    dialog.setFileMode(mode);
    dialog.setAcceptMode(accept);
    dialog.setOption(QFileDialog::ShowDirsOnly, mode == QFileDialog::Directory);
    dialog.setSupportedSchemes({"file"}); // no network locations, which have no local path
    if (!start.isDir())
        dialog.selectFile(start.fileName());
    if (parent)
        QObject::connect(parent, &QObject::destroyed, &dialog, [&dialog] { detach_from_parent(dialog); });

    QStringList paths;
    if (dialog.exec() == QDialog::Accepted)
        paths = dialog.selectedFiles();
    for (QString &chosen : paths)
        chosen = QDir::toNativeSeparators(chosen);
    return paths;
}

} // namespace

QString get_open_file_name(QWidget *parent, const QString &caption, const QString &directory, const QString &filter) {
    return choose(parent, caption, directory, filter, QFileDialog::ExistingFile).value(0);
}

QStringList get_open_file_names(QWidget *parent, const QString &caption, const QString &directory,
                                const QString &filter) {
    return choose(parent, caption, directory, filter, QFileDialog::ExistingFiles);
}

QString get_save_file_name(QWidget *parent, const QString &caption, const QString &path, const QString &filter) {
    return choose(parent, caption, path, filter, QFileDialog::AnyFile, QFileDialog::AcceptSave).value(0);
}

QString get_existing_directory(QWidget *parent, const QString &caption, const QString &directory) {
    QString chosen = choose(parent, caption, directory, {}, QFileDialog::Directory).value(0);
#ifdef Q_OS_MACOS
    // The dialog may append the last name that was typed.
    while (!chosen.isEmpty() && !QFileInfo(chosen).isDir())
        chosen = chosen.left(chosen.lastIndexOf('/'));
#endif
    return chosen;
}

QFrame *make_line() {
    auto *line = new QFrame;
    line->setFrameShape(QFrame::HLine);
    // A sunken line has a light half, too, which covers the dark one at a screen scaling of 125 or 150 %.
    line->setFrameShadow(QFrame::Plain);
    line->setForegroundRole(QPalette::Dark);
    return line;
}

void set_style(QWidget *widget, const QString &style_sheet) {
    if (widget->styleSheet() != style_sheet)
        widget->setStyleSheet(style_sheet);
}

void open_by_double_click(QAbstractItemView *view) {
    set_style(view, "QAbstractItemView { activate-on-singleclick: 0 }");
}

void bring_to_front(QWidget *window) {
    // On Wayland, Qt can neither raise a window nor detect that it is minimised, but a window that is shown again comes
    // to the front. It would also cover its own modal dialogs, which must stay within reach.
    const QList<QDialog *> dialogs = window->findChildren<QDialog *>();
    const bool has_question =
        std::ranges::any_of(dialogs, [](const QDialog *dialog) { return dialog->isVisible() && dialog->isModal(); });
    if (QGuiApplication::platformName().startsWith("wayland") && !window->isActiveWindow() && !has_question)
        window->hide();
    window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
    window->show();
    window->raise();
    window->activateWindow();
}

Qt::WindowFlags get_modeless_dialog_flags(Qt::WindowFlags default_flags) {
#ifdef Q_OS_MACOS
    Q_UNUSED(default_flags)
    return Qt::Tool;
#else
    return default_flags;
#endif
}
