#include "widgets/file_edit.h"

#include <QDir>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>

#include "widgets/controls.h"
#include "widgets/utilities.h"

FileEdit::FileEdit(const QString &dialog_title, QWidget *parent)
    : QWidget(parent), dialog_title_(dialog_title), path_(new QLineEdit), browse_(new QPushButton("Browse")) {
    connect(browse_, &QPushButton::clicked, this, [this] { browse(); });
    connect(path_, &QLineEdit::textChanged, this, &FileEdit::path_changed);

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(path_);
    layout->addWidget(browse_);
    setFocusProxy(path_);
}

// Opens the dialog in the folder of the current file. For a symlink, this is the folder of its target.
void FileEdit::browse() {
    const QFileInfo present(path());
    const QString folder = path().isEmpty()   ? QDir::homePath()
                           : present.exists() ? QFileInfo(present.canonicalFilePath()).path()
                                              : present.path();
    const QPointer<FileEdit> alive(this);
    const QString chosen = get_open_file_name(window(), dialog_title_, folder, filter_);
    if (!alive || chosen.isEmpty())
        return;
    path_->setText(chosen);
    emit path_chosen();
}

QString FileEdit::path() const {
    return path_->text();
}

void FileEdit::set_text(const QString &text) {
    path_->setText(text);
}

void FileEdit::set_filter(const QString &filter) {
    filter_ = filter;
}

void FileEdit::set_label(const QString &text) {
    named(path_, text);
    named(browse_, text + " Browse")->setAccessibleName(text + " Browse");
}
