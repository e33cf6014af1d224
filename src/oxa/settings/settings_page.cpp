#include "oxa/settings/settings_page.h"

#include <QGridLayout>
#include <QProgressBar>
#include <QPushButton>
#include <QScrollArea>

#include "core/job.h"
#include "oxa/board/power.h"
#include "plugin_system/main_window_services.h"
#include "plugin_system/messages.h"

namespace oxa {

QLabel *make_notice(const QString &text, const QString &name) {
    auto *label = with_name(new QLabel(text), name);
    label->setAlignment(Qt::AlignCenter);
    label->setWordWrap(true);
    return label;
}

QScrollArea *make_page_area(const QString &name) {
    auto *area = with_name(new QScrollArea, name);
    area->setFrameShape(QFrame::NoFrame);
    area->setWidgetResizable(true);
    area->setWidget(new QWidget);
    for (QWidget *background : {area->widget(), area->viewport()})
        background->setAutoFillBackground(false);
    return area;
}

QLabel *SettingsPage::make_service_notice(const QString &service, int minor_version, bool is_on,
                                          const QString &name) const {
    const bool is_supported = image_is_at_least(1, minor_version);
    QLabel *notice =
        is_supported ? make_notice(service + " service is disabled.", name + "disabled")
                     : make_notice(QString("%1 service requires image version >= 1.%2").arg(service).arg(minor_version),
                                   name + "unsupported");
    notice->setVisible(!is_supported || !is_on);
    return notice;
}

QGridLayout *SettingsPage::make_lockable(QWidget *form, const QString &parts, const QString &frame) {
    auto *notice = with_name(new QFrame, frame);
    notice->setFrameShape(QFrame::StyledPanel);
    notice->setAutoFillBackground(true);
    auto *bar = with_name(new QProgressBar, "pbar_" + parts + "working_wait");
    bar->setRange(0, 0);
    bar->setTextVisible(false);
    auto *column = new QVBoxLayout(notice);
    column->addWidget(with_name(new QLabel("Working, please wait..."), "label_" + parts + "working_wait"));
    column->addWidget(bar);
    notice->hide();
    working_ = notice;
    lock_while_working(form);

    auto *layers = new QGridLayout;
    layers->addWidget(form, 0, 0);
    layers->addWidget(notice, 0, 0, Qt::AlignCenter);
    return layers;
}

void SettingsPage::lock_while_working(QWidget *widget) {
    locked_.push_back(widget);
}

void SettingsPage::begin_work(QPushButton *button, const QString &text) {
    is_working_ = true;
    if (button) {
        idle_texts_.emplace(button, button->text());
        button->setText(text);
    }
    if (working_)
        working_->show();
    for (QWidget *widget : locked_)
        widget->setEnabled(false);
}

void SettingsPage::end_work() {
    is_working_ = false;
    for (const auto &[button, text] : std::exchange(idle_texts_, {}))
        button->setText(text);
    if (working_)
        working_->hide();
    for (QWidget *widget : locked_)
        widget->setEnabled(true);
}

std::stop_source SettingsPage::run(const QString &script, const QStringList &arguments, const QString &title,
                                   const QString &header, std::function<void(const QString &output)> on_done,
                                   std::function<void()> on_failure) {
    return run_job(
        this, [scripts = board.scripts, script, arguments] { return scripts.run(script, arguments); },
        std::move(on_done),
        [this, title, header, on_failure](const Failure &failure) {
            show_failure(board.session, title, header + "\n\n" + failure.text());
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
        [page, session = board.session, title, on_failure = std::move(on_failure)](const Failure &failure) {
            if (session.has_ended())
                show_warning(title,
                             "The connection to the OXA Quorb was lost while it applied its new settings. It may "
                             "have another address now.");
            else if (page)
                on_failure(failure);
        });
}

void SettingsPage::announce(const QString &title, const QString &text, const std::function<void()> &then) {
    // Passes then() twice, since the box may also be closed by its X or by Escape.
    ask(this, title, text, then, QMessageBox::Ok, then)->setIcon(QMessageBox::Information);
}

void SettingsPage::reboot_board(const QString &title, std::function<void()> on_failure) {
    run_job(
        this, [session = board.session, scripts = board.scripts] { reboot(session, scripts); }, Ignore{},
        [this, title, on_failure](const Failure &failure) {
            show_failure(board.session, title, "Error rebooting OXA Quorb:\n\n" + failure.text());
            if (on_failure)
                on_failure();
        });
}

MainWindowLock::MainWindowLock(const QWidget *page) : windows_{page->window()} {
    if (MainWindowServices *window = get_main_window())
        windows_.emplace_back(window->widget());
    for (QWidget *window : windows_)
        window->setEnabled(false);
}

MainWindowLock::~MainWindowLock() {
    for (QWidget *window : windows_) {
        if (window)
            window->setEnabled(true);
    }
}

} // namespace oxa
