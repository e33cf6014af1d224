#include "oxa/programs/messages.h"

#include <QMessageBox>

#include "plugin_system/main_window_services.h"

namespace oxa {

std::function<void(const Failure &)> tell_failure(const QString &title, const QString &text) {
    return [=](const Failure &failure) { show_error(title, text + ":\n\n" + failure.text()); };
}

void ask(QWidget *parent, const QString &title, const QString &text, std::function<void()> on_ok) {
    auto *box = new QMessageBox(QMessageBox::Question, title, text, QMessageBox::Ok | QMessageBox::Cancel, parent);
    box->setTextFormat(Qt::PlainText);
    box->setDefaultButton(QMessageBox::Cancel);
    box->setAttribute(Qt::WA_DeleteOnClose);
    QObject::connect(box, &QMessageBox::finished, parent, [on_ok = std::move(on_ok)](int answer) {
        if (answer == QMessageBox::Ok)
            on_ok();
    });
    box->open();
}

} // namespace oxa
