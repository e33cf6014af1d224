#pragma once

#include <map>
#include <stop_token>

#include <QPointer>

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
QScrollArea *make_page_area(const QString &name); // transparent, with an empty widget()

// The board's optional services: true if they are on. Since they only change with a restart of the board, the values
// stay valid as long as its tab exists.
struct ServiceState {
    bool gpu = false, desktopenv = false, webserver = false, splashscreen = false;
    bool ap = false, servermonitoring = false, openhab = false, mobileinternet = false;
};

// A page of the settings, created when the state of the services is known. While it waits for the board, its form is
// locked, and the button that has started the work shows that:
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
    // Returns a notice to replace the page. Hidden if the service is on and the image is at least 1.minor_version.
    QLabel *make_service_notice(const QString &service, int minor_version, bool is_on, const QString &name) const;

    // Returns a layout with the form, and the notice "Working, please wait..." on top, so that nothing moves when it
    // appears. parts is inserted into object names: "mi_" makes the notice's label "label_mi_working_wait".
    QGridLayout *make_lockable(QWidget *form, const QString &parts, const QString &frame = {});
    void lock_while_working(QWidget *widget);
    void begin_work(QPushButton *button = nullptr, const QString &text = {}); // shows text on button until end_work()
    void end_work();
    bool is_working() const { return is_working_; }
    bool is_working_at(QPushButton *button) const { return is_working_ && idle_texts_.contains(button); }

    // Runs a script and passes its output to on_done. If it fails, shows a message that begins with header, e.g. "Could
    // not ...:", and calls on_failure.
    std::stop_source run(const QString &script, const QStringList &arguments, const QString &title,
                         const QString &header, std::function<void(const QString &output)> on_done,
                         std::function<void()> on_failure = {});
    // Shows a message, and calls then() when the user closes it. For use before something that cuts the connection.
    void announce(const QString &title, const QString &text, const std::function<void()> &then);
    // Runs change, which may cut the connection to the board and so destroy this page. The user gets a warning then.
    void change_network(const QString &title, std::function<void()> change, std::function<void()> on_done,
                        std::function<void(const Failure &)> on_failure);
    void reboot_board(const QString &title, std::function<void()> on_failure = {});

private:
    std::vector<QWidget *> locked_;
    QWidget *working_ = nullptr; // the notice "Working, please wait..."
    bool is_working_ = false;
    std::map<QPushButton *, QString> idle_texts_;
};

// Disables the main window while a page changes the board, and the page's own window if its tab is detached. Owned by
// the page, and therefore destroyed with it.
class MainWindowLock final {
public:
    explicit MainWindowLock(const QWidget *page);
    ~MainWindowLock();
    MainWindowLock(const MainWindowLock &) = delete;

private:
    std::vector<QPointer<QWidget>> windows_; // a detached tab's window is destroyed if the user closes it
};

} // namespace oxa
