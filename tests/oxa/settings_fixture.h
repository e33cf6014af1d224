#pragma once

#include "tests/oxa/tab_of_board.h"

// The settings tab of a simulated board.
struct Settings : OxaTab {
    // Opens a page. services: the enabled ones, such as "openhab".
    QWidget *open_settings(const QString &page, const QString &services = {}) {
        json state;
        for (const char *service :
             {"gpu", "desktopenv", "webserver", "splashscreen", "ap", "servermonitoring", "openhab", "mobileinternet"})
            state[service] = services.contains(service);
        board.set_run("settings_services.py", {"CHECK"}, {.output = state.dump()});

        open("tab_settings");
        QWidget *opened = nullptr;
        EXPECT_TRUE(bench.wait_for([&] { return (opened = find<QWidget>(page)) != nullptr; }));
        find<QWidget>("tab_settings")->findChild<QTabWidget *>("tab_widget")->setCurrentWidget(opened);
        return opened;
    }

    // Clicks OK in the next message box, like a user, and returns its text.
    QString accept_message() {
        QMessageBox *box = nullptr;
        bench.wait_for([&] { return (box = bench.tabs.findChild<QMessageBox *>()) != nullptr; });
        const QString text = box ? box->text() : "nothing";
        if (box)
            box->button(QMessageBox::Ok)->click();
        return text;
    }

    bool has_called(const std::string &command) {
        return board.read_file("/var/log/calls").find(command + '\n') != std::string::npos;
    }
};
