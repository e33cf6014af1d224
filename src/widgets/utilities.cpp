#include "widgets/utilities.h"

#include <QBitmap>
#include <QDir>
#include <QFileDialog>
#include <QFrame>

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

QString get_open_file_name(QWidget *parent, const QString &caption, const QString &directory, const QString &filter) {
    return QDir::toNativeSeparators(QFileDialog::getOpenFileName(parent, caption, directory, filter));
}

QStringList get_open_file_names(QWidget *parent, const QString &caption, const QString &directory,
                                const QString &filter) {
    QStringList paths = QFileDialog::getOpenFileNames(parent, caption, directory, filter);
    for (QString &path : paths)
        path = QDir::toNativeSeparators(path);
    return paths;
}

QString get_save_file_name(QWidget *parent, const QString &caption, const QString &path, const QString &filter) {
    return QDir::toNativeSeparators(QFileDialog::getSaveFileName(parent, caption, path, filter));
}

QString get_existing_directory(QWidget *parent, const QString &caption, const QString &directory) {
    QString chosen = QFileDialog::getExistingDirectory(parent, caption, directory);
#ifdef Q_OS_MACOS
    // The dialog may append the name that was typed last.
    while (!chosen.isEmpty() && !QFileInfo(chosen).isDir())
        chosen = chosen.left(chosen.lastIndexOf('/'));
#endif
    return QDir::toNativeSeparators(chosen);
}

QFrame *make_line() {
    auto *line = new QFrame;
    line->setFrameShape(QFrame::HLine);
    line->setFrameShadow(QFrame::Sunken);
    return line;
}

void set_style(QWidget *widget, const QString &style_sheet) {
    if (widget->styleSheet() != style_sheet)
        widget->setStyleSheet(style_sheet);
}

Qt::WindowFlags get_modeless_dialog_flags(Qt::WindowFlags default_flags) {
#ifdef Q_OS_MACOS
    Q_UNUSED(default_flags)
    return Qt::Tool;
#else
    return default_flags;
#endif
}
