#include "widgets/secret_row.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLineEdit>

#include "widgets/controls.h"

SecretRow::SecretRow(int max_length, QWidget *parent)
    : QWidget(parent), edit_(new QLineEdit), show_characters_(new QCheckBox("Show Characters")) {
    edit_->setMaxLength(max_length);
    edit_->setEchoMode(QLineEdit::Password);
    connect(show_characters_, &QCheckBox::toggled, edit_,
            [this](bool show) { edit_->setEchoMode(show ? QLineEdit::Normal : QLineEdit::Password); });

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(edit_);
    layout->addWidget(show_characters_);
    setFocusProxy(edit_);
}

void SecretRow::show_with(QCheckBox *use_authentication) {
    use_authentication_ = use_authentication;
    connect(use_authentication, &QCheckBox::toggled, this, &SecretRow::set_shown);
    set_shown(use_authentication->isChecked());
}

void SecretRow::enable_with(QCheckBox *change) {
    connect(change, &QCheckBox::toggled, this, &SecretRow::setEnabled);
    setEnabled(change->isChecked());
}

void SecretRow::set_shown(bool shown) {
    if (!shown)
        edit_->clear();
    show_row(this, shown);
}

void SecretRow::set_max_length(int length) {
    edit_->setMaxLength(length);
}

void SecretRow::set_secret(const QString &secret) {
    if (use_authentication_)
        use_authentication_->setChecked(!secret.isEmpty());
    edit_->setText(secret);
}

QString SecretRow::secret() const {
    return edit_->text();
}

void SecretRow::set_label(const QString &text) {
    named(edit_, text);
    named(show_characters_, text + " Show Characters");
}
