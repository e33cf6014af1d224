#include "flashing/windows/updates_window.h"

#include <QVBoxLayout>

#include "flashing/windows/extension_page.h"
#include "flashing/windows/quorb_page.h"
#include "flashing/windows/quorblet_page.h"
#include "flashing/windows/updates_page.h"

UpdatesWindow::UpdatesWindow(QWidget *parent, UpdateSearch &search)
    : ToolWindow(parent),
      tab_widget_(new QTabWidget),
      updates_(new UpdatesPage(tasks_, search)),
      quorb_(new QuorbPage(tasks_)),
      quorblet_(new QuorbletPage(tasks_)),
      extension_(new ExtensionPage(tasks_)) {
    setWindowTitle("Updates / Flashing");
    resize(750, 500);
    tab_widget_->setObjectName("tab_widget");
    updates_->setObjectName("tab_updates");
    tab_widget_->addTab(updates_, "Updates");
    tab_widget_->addTab(quorb_, "Quorb");
    tab_widget_->addTab(quorblet_, "Quorblet");
    tab_widget_->addTab(extension_, "Extension");

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(tab_widget_);
    layout->addWidget(make_button("Close", [this] { hide(); }), 0, Qt::AlignRight);

    // Enter in a field must not flash anything.
    for (auto *button : tab_widget_->findChildren<QPushButton *>())
        button->setAutoDefault(false);

    connect(tab_widget_, &QTabWidget::currentChanged, this, [this] {
        if (tab_widget_->currentWidget() == quorblet_)
            quorblet_->tab_opened();
        else if (tab_widget_->currentWidget() == extension_)
            extension_->tab_opened();
    });
    connect(&tasks_, &FlashTasks::running, this, &UpdatesWindow::flashing);
    refresh();
}

void UpdatesWindow::refresh() {
    const LatestFirmwares &latest = inventory().get_latest_fws();
    updates_->refresh_update_tree_view();
    quorb_->refresh(latest.firmware_infos);
    quorblet_->refresh(latest.plugin_infos);
    extension_->refresh(latest.extension_firmware_infos);
    update_ui_state();
}

void UpdatesWindow::set_ipcon_available(bool available) {
    connected_ = available;
    updates_->set_connected(available);
    update_ui_state();
}

void UpdatesWindow::fw_versions_fetched(const UpdateSearch::Result &result) {
    refresh();
    updates_->end_search(result);
}

void UpdatesWindow::update_ui_state() {
    tab_widget_->setTabEnabled(tab_widget_->indexOf(quorblet_), connected_ && quorblet_->has_parent());
    tab_widget_->setTabEnabled(tab_widget_->indexOf(extension_), connected_ && extension_->has_extension());
}

void UpdatesWindow::show_updates() {
    tab_widget_->setCurrentWidget(updates_);
}

void UpdatesWindow::show_quorb_update(const QString &url_part) {
    tab_widget_->setCurrentWidget(quorb_);
    quorb_->show_quorb(url_part);
}

void UpdatesWindow::show_quorblet_update(const QString &parent_uid, const QString &port) {
    tab_widget_->setCurrentWidget(quorblet_);
    quorblet_->show_quorblet(parent_uid, port);
}

void UpdatesWindow::show_extension_update(const QString &master_uid) {
    tab_widget_->setCurrentWidget(extension_);
    extension_->show_extension(master_uid);
}
