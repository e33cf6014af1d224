#pragma once

#include <stop_token>

#include <QDialog>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>

#include "oxa/board/session.h"

namespace oxa {

// Downloads a log of a program from the board and shows it.
class ProgramInfoLogsView final : public QDialog {
    Q_OBJECT

public:
    ProgramInfoLogsView(QWidget *parent, const Session &session, const QString &path);
    ~ProgramInfoLogsView() override;

private:
    void download(const Session &session, const QString &path);
    void show_text(const QString &text, int start = 0);
    void show_failure(const QString &text);
    void save();

    const QString name_;
    QWidget *download_; // label of progress_
    QProgressBar *const progress_;
    QPlainTextEdit *const text_;
    QPushButton *const save_;
    QString save_path_;
    QByteArray content_;
    bool is_continuous_;
    std::stop_source job_;
};

} // namespace oxa
