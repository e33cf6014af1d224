#include "plugin_system/messages.h"

#include "plugin_system/main_window_services.h"

namespace {

QMessageBox *open_box(QMessageBox::Icon icon, const QString &title, const QString &text,
                      QMessageBox::StandardButtons buttons, Qt::TextFormat format, QWidget *parent) {
    if (MainWindowServices *window = get_main_window(); window && !parent)
        parent = window->widget();
    auto *box = new QMessageBox(icon, title, text, buttons, parent);
    box->setTextFormat(format);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
    return box;
}

} // namespace

void show_error(const QString &title, const QString &text, QWidget *parent, Qt::TextFormat format) {
    open_box(QMessageBox::Critical, title, text, QMessageBox::Ok, format, parent);
}

void show_warning(const QString &title, const QString &text, QWidget *parent) {
    open_box(QMessageBox::Warning, title, text, QMessageBox::Ok, Qt::PlainText, parent);
}

void show_information(const QString &title, const QString &text, QWidget *parent, Qt::TextFormat format) {
    open_box(QMessageBox::Information, title, text, QMessageBox::Ok, format, parent);
}

std::function<void(const Failure &)> tell_failure(const QString &title, const QString &text, QWidget *parent) {
    return [=, parent = QPointer(parent)](const Failure &failure) {
        show_error(title, text + ":\n\n" + failure.text(), parent);
    };
}

QMessageBox *ask(QWidget *parent, const QString &title, const QString &text, std::function<void()> on_yes,
                 QMessageBox::StandardButtons buttons, std::function<void()> on_no) {
    QMessageBox *box = open_box(QMessageBox::Question, title, text, buttons, Qt::PlainText, parent);
    box->setDefaultButton(buttons & QMessageBox::No ? QMessageBox::No : QMessageBox::Cancel);
    QObject::connect(box, &QMessageBox::finished, parent ? parent : box,
                     [on_yes = std::move(on_yes), on_no = std::move(on_no)](int answer) {
                         if (answer == QMessageBox::Ok || answer == QMessageBox::Yes)
                             on_yes();
                         else if (on_no)
                             on_no();
                     });
    return box;
}
