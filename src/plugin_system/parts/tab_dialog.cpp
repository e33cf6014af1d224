#include "plugin_system/parts/tab_dialog.h"

#include <QKeyEvent>

#include "widgets/controls.h"
#include "widgets/utilities.h"
#include "widgets/value_control.h"

TabDialog::TabDialog(PluginBase &tab, const QString &title) : QDialog(&tab, get_modeless_dialog_flags()), tab(tab) {
    setWindowTitle(title);
    connect(&tab, &PluginBase::destroying, this, &QDialog::close);
}

void TabDialog::showEvent(QShowEvent *event) {
    QDialog::showEvent(event);
    if (event->spontaneous())
        return;
    for (auto *button : findChildren<QPushButton *>())
        button->setAutoDefault(false); // otherwise one would look like the default button
    emit opened();
}

void TabDialog::hideEvent(QHideEvent *event) {
    QDialog::hideEvent(event);
    if (!event->spontaneous()) // minimised dialogs count as open
        emit closed();
}

// Enter ends editing or presses the focused button. QDialog would press its first button, e.g. remove a calibration.
void TabDialog::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
        auto *button = qobject_cast<QPushButton *>(focusWidget());
        if (button && button->isEnabled())
            button->click();
        return;
    }
    QDialog::keyPressEvent(event);
}

QPushButton *make_dialog_button(const QString &text, std::function<TabDialog *()> make) {
    auto *button = named(new QPushButton(text));
    QObject::connect(button, &QPushButton::clicked, button,
                     [button, make = std::move(make), dialog = QPointer<TabDialog>()]() mutable {
                         if (!dialog) {
                             dialog = make();
                             QObject::connect(dialog, &TabDialog::opened, button, [button, by = dialog.data()] {
                                 by->tab.setFocus(); // otherwise the next button would get it, e.g. "Tare"
                                 forbid(button, by, true);
                             });
                             QObject::connect(dialog, &TabDialog::closed, button, [button, by = dialog.data()] {
                                 forbid(button, by, false);
                                 // The user may have gone on elsewhere, e.g. to another page of the tab.
                                 if (button->isVisible() && button->window()->focusWidget() == &by->tab)
                                     button->setFocus();
                             });
                         }
                         dialog->show();
                     });
    return button;
}
