#include "flashing/windows/esptool_dialog.h"

#include <QScrollBar>
#include <QTextCursor>
#include <QVBoxLayout>

#include "core/job.h"
#include "widgets/controls.h"

ESPToolDialog::ESPToolDialog(QWidget *parent)
    : QDialog(parent), log_(named(new QPlainTextEdit, "Log")), button_close_(named(new QPushButton("Close"))) {
    setWindowTitle("Updates / Flashing");
    setWindowModality(Qt::WindowModal);
    setAttribute(Qt::WA_DeleteOnClose);
    resize(900, 600);
    log_->setReadOnly(true);
    log_->setLineWrapMode(QPlainTextEdit::NoWrap);
    button_close_->setEnabled(false);
    connect(button_close_, &QPushButton::clicked, this, &ESPToolDialog::reject);

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(log_);
    layout->addWidget(button_close_, 0, Qt::AlignRight);
}

void ESPToolDialog::flash(const QString &port, const QByteArray &firmware, const QString &name) {
    show();
    const auto end = [this] { button_close_->setEnabled(true); };
    run_job(
        this,
        [=, log = in_gui_thread(this, [this](const QString &text) { append(text); })] {
            flash_esp32(port, firmware, name, log);
        },
        end,
        [end](const Failure &failure) {
            end();
            ExceptionReporter::report(failure);
        });
}

void ESPToolDialog::append(const QString &text) {
    QTextCursor cursor(log_->document());
    cursor.movePosition(QTextCursor::End);
    cursor.insertText(text);
    log_->verticalScrollBar()->setValue(log_->verticalScrollBar()->maximum());
}

void ESPToolDialog::reject() {
    if (button_close_->isEnabled())
        QDialog::reject();
}
