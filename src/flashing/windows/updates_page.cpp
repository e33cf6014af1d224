#include "flashing/windows/updates_page.h"

#include <algorithm>

#include <QFileInfo>
#include <QHBoxLayout>
#include <QStandardPaths>
#include <QUrl>
#include <QVBoxLayout>

#include "core/resources.h"
#include "flashing/firmware_download.h"
#include "flashing/windows/quorblet_update.h"
#include "plugin_system/plugin_base.h"
#include "widgets/controls.h"
#include "widgets/readable_color.h"
#include "widgets/utilities.h"

UpdatesPage::UpdatesPage(FlashTasks &tasks, UpdateSearch &search)
    : tasks_(tasks),
      search_(search),
      tree_(new UpdateTree),
      download_hint_(named(new QLabel, "Download Hint")),
      button_search_(named(new QPushButton("Search for Updates"))),
      button_auto_update_(named(new QPushButton("Auto-Update all Quorblets"))) {
    const QString downloads = get_address("Downloads").toHtmlEscaped();
    download_hint_->setText(
        QString("Download the latest Quorb Daemon and Quorb Viewer from <a href=\"%1\">%1</a>").arg(downloads));
    set_text_color(download_hint_, "red");
    download_hint_->setOpenExternalLinks(true);
    download_hint_->setWordWrap(true);

    auto *buttons = new QHBoxLayout;
    buttons->addWidget(button_search_);
    buttons->addWidget(button_auto_update_);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(tree_);
    layout->addWidget(download_hint_);
    layout->addLayout(buttons);

    connect(button_search_, &QPushButton::clicked, this, &UpdatesPage::search_for_updates);
    connect(button_auto_update_, &QPushButton::clicked, this, &UpdatesPage::auto_update_quorblets);
    connect(tree_, &UpdateTree::viewer_activated, this, &UpdatesPage::update_viewer);
    refresh_update_tree_view();
}

void UpdatesPage::refresh_update_tree_view() {
    tree_->update_tree_view();
    download_hint_->setVisible(tree_->has_viewer_update());
    button_auto_update_->setEnabled(connected_ && tree_->has_module_update());
}

void UpdatesPage::set_connected(bool connected) {
    connected_ = connected;
    refresh_update_tree_view();
}

void UpdatesPage::search_for_updates() {
    if (searching_)
        return;
    button_search_->setEnabled(false);
    searching_ = new ProgressDialog(window());
    searching_->reset("Discovering latest versions on " + QUrl(get_address("DownloadServer")).host(), 0);
    connect(searching_, &ProgressDialog::cancelled, searching_, &QDialog::accept);
    connect(searching_, &QDialog::finished, this, [this] {
        searching_ = nullptr;
        button_search_->setEnabled(true);
        // Otherwise "Auto-Update all Quorblets" has it, and the next key press. The user may have opened another page
        // from a detached tab.
        if (isVisible())
            button_search_->setFocus();
    });
    search_.fetch_now();
}

void UpdatesPage::end_search(const UpdateSearch::Result &result) {
    if (!searching_)
        return;
    searching_->accept();
    const auto *error = std::get_if<int>(&result);
    if (!error)
        return;

    const QString server = QUrl(get_address("DownloadServer")).host().toHtmlEscaped();
    const QString support = get_address("Support").toHtmlEscaped();
    const QString question = question_for_user(*error);
    const QString reason =
        !question.isEmpty()
            ? QString("Update information could not be downloaded from %1.<br/><br/>%2").arg(server, question)
            : QString("Update information on %1 is malformed (error code %2).<br/><br/>Please report this error to "
                      "<a href=\"mailto:%3\">%3</a>.")
                  .arg(server, QString::number(*error), support);
    tasks_.show_failure(TaskFailure("Updates / Flashing",
                                    reason + "<br/><br/>Firmwares and plugins can be flashed from local files only.",
                                    Qt::RichText));
}

void UpdatesPage::auto_update_quorblets() {
    tasks_.run(
        [modules = get_outdated_modules()](FlashTask &task) {
            update_quorblets(task, modules);
            return TaskReport{};
        },
        [this](bool done) {
            if (!done)
                return search_for_updates();
            const auto boards = inventory().get_quorb_infos();
            if (std::ranges::any_of(boards, [](const auto &board) {
                    return board->firmware_version_installed.get() < board->firmware_version_latest.get();
                }))
                tasks_.show_message(
                    {"Quorb firmware updates available.", "There are Quorb firmware updates are available."});
        });
}

void UpdatesPage::update_viewer() {
    const Version version = latest_quorbv_version();
    if (!version.is_known())
        return;
    auto package = std::make_shared<ViewerPackage>();
    tasks_.run(
        [package, version](FlashTask &task) {
            *package = get_quorbv_download_url(task, get_package_type(), version);
            return TaskReport{};
        },
        [this, package](bool done) {
            if (done && !package->url.isEmpty())
                save_viewer(*package);
        });
}

void UpdatesPage::save_viewer(const ViewerPackage &package) {
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation);
    const QString file =
        get_save_file_name(window(), "Save Quorb Viewer Update", folder + '/' + package.url.fileName());
    if (file.isEmpty())
        return;
    tasks_.run([url = package.url, name = "Quorb Viewer " + package.version, file](FlashTask &task) {
        download_to_file(task, url, name, file);
        return TaskReport{"", "Downloading " + name + " - Done"};
    });
}
