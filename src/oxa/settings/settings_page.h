#pragma once

#include <stop_token>

#include "oxa/oxa_tab.h"

namespace oxa {

// Which of the board's optional services are switched on. A change needs a restart of the board, so they stay as they
// are as long as its tab.
struct ServiceState {
    bool gpu = false, desktopenv = false, webserver = false, splashscreen = false;
    bool ap = false, servermonitoring = false, openhab = false, mobileinternet = false;
};

// A page of the settings. It is made when the services are known.
class SettingsPage : public OXATab {
public:
    SettingsPage(const BoardContext &board, const ServiceState &services) : OXATab(board), services(services) {}

protected:
    const ServiceState services;

    bool image_is_at_least(int major, int minor) const { return board.image_version.number >= std::pair(major, minor); }
    // on_done gets what the script has printed; a failure ends in a message box with the header: "Could not ...:", and
    // then calls on_failure.
    std::stop_source run(const QString &script, const QStringList &arguments, const QString &title,
                         const QString &header, std::function<void(const QString &output)> on_done,
                         std::function<void()> on_failure = {});
    // Before something that cuts the connection. It is done when the user has read of it.
    void announce(const QString &title, const QString &text, std::function<void()> then);
    // Does what may cut the connection through which it is ordered. The page is gone then, so the user is told why.
    void change_network(const QString &title, std::function<void()> change, std::function<void()> on_done,
                        std::function<void(const Failure &)> on_failure);
    void reboot_board(const QString &title, std::function<void()> on_failure = {});
};

// Keeps the user from the main window while the board is being changed, and ends with the page that has made it.
class MainWindowLock final {
public:
    MainWindowLock();
    ~MainWindowLock();
    MainWindowLock(const MainWindowLock &) = delete;
};

} // namespace oxa
