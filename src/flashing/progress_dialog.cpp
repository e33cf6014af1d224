#include "flashing/progress_dialog.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

#include "widgets/controls.h"

ProgressDialog::ProgressDialog(QWidget *window)
    : QDialog(window),
      label_(named(new QLabel, "Progress")),
      bar_(new QProgressBar),
      button_(named(new QPushButton("Cancel"), "Progress")) {
    setWindowTitle("Updates / Flashing");
    setWindowModality(Qt::WindowModal);
    setAttribute(Qt::WA_DeleteOnClose);
    label_->setTextFormat(Qt::PlainText);
    label_->setAlignment(Qt::AlignCenter);
    connect(button_, &QPushButton::clicked, this, &ProgressDialog::reject);

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(label_);
    layout->addWidget(bar_);
    layout->addWidget(button_, 0, Qt::AlignRight);

    // Start wide enough for the usual texts: a window that grows while it opens may be misplaced.
    label_->setText(" ");
    label_->setMinimumWidth(
        fontMetrics().horizontalAdvance("Downloading Industrial Dual Analog In 2.0 Quorblet plugin 2.0.10"));
    setMinimumWidth(label_->minimumWidth() + 100);
    show();
}

void ProgressDialog::reset(const QString &title, int length) {
    // The name of a custom file can have any length.
    label_->setText(fontMetrics().elidedText(title, Qt::ElideMiddle, label_->minimumWidth()));
    bar_->setRange(0, length);
    bar_->setValue(0);
}

void ProgressDialog::update(int value) {
    bar_->setValue(value);
}

void ProgressDialog::remove_button() {
    button_->hide();
}

void ProgressDialog::show_done(const QString &text) {
    reset(text, 1);
    update(1);
    done_ = true;
    button_->setText("OK");
    button_->show();
}

void ProgressDialog::reject() {
    if (done_)
        accept();
    else if (!button_->isHidden())
        emit cancelled();
}
