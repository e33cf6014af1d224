#pragma once

#include <map>
#include <stop_token>

#include "oxa/oxa_tab.h"

class QGridLayout;
class QPushButton;
class QScrollArea;

namespace oxa {

template <class W> W *with_name(W *widget, const QString &name) {
    widget->setObjectName(name);
    return widget;
}

QLabel *make_notice(const QString &text, const QString &name);
QScrollArea *make_page_area(const QString &name); // before the page's background. Its widget() is empty at first

// Which of the board's optional services are switched on. A change needs a restart of the board, so they stay as they
// are as long as its tab.
struct ServiceState {
    bool gpu = false, desktopenv = false, webserver = false, splashscreen = false;
    bool ap = false, servermonitoring = false, openhab = false, mobileinternet = false;
};

// A page of the settings. It is made when the services are known. While the board works for it, its form is locked and
// the button that has begun the work tells of it:
//
//     layout->addLayout(make_lockable(area_, "ap_"));
//     ...
//     begin_work(button_refresh_, "Refreshing...");
//     run("settings_ap_status", ..., [this](const QString &status) { end_work(); ... }, [this] { end_work(); });
class SettingsPage : public OXATab {
public:
    SettingsPage(const BoardContext &board, const ServiceState &services) : OXATab(board), services(services) {}

protected:
    const ServiceState services;

    bool image_is_at_least(int major, int minor) const { return board.image_version.number >= std::pair(major, minor); }
    // In place of a page whose service is off or needs the image 1.minor_version. Hidden for the others.
    QLabel *make_service_notice(const QString &service, int minor_version, bool is_on, const QString &name) const;

    // The form, and "Working, please wait..." over it, so that nothing moves when that comes. Its label is named
    // "label_mi_working_wait" if parts is "mi_".
    QGridLayout *make_lockable(QWidget *form, const QString &parts, const QString &frame = {});
    void lock_while_working(QWidget *widget);
    void begin_work(QPushButton *button = nullptr, const QString &text = {}); // that the button shows meanwhile
    void end_work();
    bool is_working() const { return is_working_; }
    bool is_working_at(QPushButton *button) const { return is_working_ && idle_texts_.contains(button); }

    // on_done gets what the script has printed; a failure ends in a message box with the header: "Could not ...:", and
    // then calls on_failure.
    std::stop_source run(const QString &script, const QStringList &arguments, const QString &title,
                         const QString &header, std::function<void(const QString &output)> on_done,
                         std::function<void()> on_failure = {});
    // Before something that cuts the connection. It is done when the user has read of it.
    void announce(const QString &title, const QString &text, const std::function<void()> &then);
    // Does what may cut the connection through which it is ordered. The page is gone then, so the user is told why.
    void change_network(const QString &title, std::function<void()> change, std::function<void()> on_done,
                        std::function<void(const Failure &)> on_failure);
    void reboot_board(const QString &title, std::function<void()> on_failure = {});

private:
    std::vector<QWidget *> locked_;
    QWidget *working_ = nullptr; // the notice
    bool is_working_ = false;
    std::map<QPushButton *, QString> idle_texts_;
};

// Keeps the user from the main window while the board is being changed, and ends with the page that has made it.
class MainWindowLock final {
public:
    MainWindowLock();
    ~MainWindowLock();
    MainWindowLock(const MainWindowLock &) = delete;
};

} // namespace oxa
