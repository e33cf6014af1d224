#include "plugin_system/plugins/master/new_secret_edit.h"

#include <QHBoxLayout>

#include "widgets/controls.h"
#include "widgets/secret_row.h"

namespace master {

NewSecretEdit::NewSecretEdit(const QString &change_text, int max_length)
    : change_(named(new QCheckBox(change_text))), secret_(new SecretRow(max_length)) {
    secret_->enable_with(change_);
    secret_->setToolTip("WPA/WPA2: 8-63 chars\nWEP: 10 or 26 hexadecimal digits");

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(change_);
    layout->addWidget(secret_, 1);
    setFocusProxy(change_);
}

bool NewSecretEdit::is_new() const {
    return change_->isChecked();
}

QString NewSecretEdit::text() const {
    return secret_->secret();
}

void NewSecretEdit::set_max_length(int length) {
    secret_->set_max_length(length);
}

void NewSecretEdit::set_label(const QString &text) {
    secret_->set_label(text);
}

} // namespace master
