#include "oxa/settings/settings_page.h"

#include "core/job.h"
#include "oxa/board/power.h"
#include "plugin_system/main_window_services.h"
#include "plugin_system/messages.h"

namespace oxa {

std::stop_source SettingsPage::run(const QString &script, const QStringList &arguments, const QString &title,
                                   const QString &header, std::function<void(const QString &output)> on_done,
                                   std::function<void()> on_failure) {
    return run_job(
        this, [scripts = board.scripts, script, arguments] { return scripts.run(script, arguments); },
        std::move(on_done),
        [title, header, on_failure](const Failure &failure) {
            show_error(title, header + "\n\n" + failure.text());
            if (on_failure)
                on_failure();
        });
}

void SettingsPage::change_network(const QString &title, std::function<void()> change, std::function<void()> on_done,
                                  std::function<void(const Failure &)> on_failure) {
    const QPointer<SettingsPage> page = this;
    run_job(
        get_main_window()->widget(), std::move(change),
        [page, on_done = std::move(on_done)] {
            if (page)
                on_done();
        },
        [page, title, on_failure = std::move(on_failure)](const Failure &failure) {
            if (failure_as<SessionEnded>(failure))
                show_warning(title, "The connection to the OXA Quorb was lost while it took over its new settings. It "
                                    "may have another address now.");
            else if (page)
                on_failure(failure);
        });
}

void SettingsPage::announce(const QString &title, const QString &text, std::function<void()> then) {
    ask(this, title, text, std::move(then), QMessageBox::Ok)->setIcon(QMessageBox::Information);
}

void SettingsPage::reboot_board(const QString &title, std::function<void()> on_failure) {
    run_job(
        this, [session = board.session, scripts = board.scripts] { reboot(session, scripts); }, Ignore{},
        [title, on_failure](const Failure &failure) {
            show_error(title, "Error rebooting OXA Quorb:\n\n" + failure.text());
            if (on_failure)
                on_failure();
        });
}

MainWindowLock::MainWindowLock() {
    if (MainWindowServices *window = get_main_window())
        window->widget()->setEnabled(false);
}

MainWindowLock::~MainWindowLock() {
    if (MainWindowServices *window = get_main_window())
        window->widget()->setEnabled(true);
}

} // namespace oxa
