#include "plugin_system/main_window_services.h"

#include <QMessageBox>

namespace {

MainWindowServices *main_window = nullptr;

void show_message(QMessageBox::Icon icon, const QString &title, const QString &text,
                  Qt::TextFormat format = Qt::PlainText) {
    auto *box = new QMessageBox(icon, title, text, QMessageBox::Ok, main_window ? main_window->widget() : nullptr);
    box->setTextFormat(format);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
}

} // namespace

MainWindowServices *get_main_window() {
    return main_window;
}

void set_main_window(MainWindowServices *services) {
    main_window = services;
}

void show_error(const QString &title, const QString &text, Qt::TextFormat format) {
    show_message(QMessageBox::Critical, title, text, format);
}

void show_information(const QString &title, const QString &text) {
    show_message(QMessageBox::Information, title, text);
}
