#include "bindings/quorb_oxa.h"
#include "simulator/oxa/board.h"
#include "tests/support/print_qt.h"
#include "tests/support/tab_bench.h"

#include <gtest/gtest.h>

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>

using simulated_oxa::Board;

namespace {

const char *const ALL_OFF = R"({"gpu":false,"desktopenv":false,"webserver":false,"splashscreen":false,"ap":false,)"
                            R"("servermonitoring":false,"openhab":false,"mobileinternet":false})";

// The board's settings, at one of their pages.
struct Settings : testing::Test {
    Settings() { board.set_run("settings_services.py", {"CHECK"}, {.output = ALL_OFF}); }

    QWidget *open(const QString &page) {
        tab = bench.open("oxa");
        auto *pages = tab->findChild<QTabWidget *>("tab_widget");
        EXPECT_TRUE(bench.wait_for([&] { return pages->isVisible(); }));
        auto *settings = tab->findChild<QWidget *>("tab_settings");
        pages->setCurrentWidget(settings);
        QWidget *opened = nullptr;
        EXPECT_TRUE(bench.wait_for([&] { return (opened = settings->findChild<QWidget *>(page)) != nullptr; }));
        settings->findChild<QTabWidget *>("tab_widget")->setCurrentWidget(opened);
        return opened;
    }

    TabBench bench;
    Board &board = Board::of(bench.simulator.plug<QuorbOXA>("oxa"));
    PluginBase *tab = nullptr;
};

} // namespace

TEST_F(Settings, TheDaemonsFileKeepsWhatThisPageDoesNotKnow) {
    board.write_file("/etc/quorbd.conf",
                     "# comment\nfuture.option = 50%off\nlisten.address = ::\npoll_delay.spi = 10\n");
    QWidget *page = open("tab_quorbd");
    auto *save = page->findChild<QPushButton *>("pbutton_quorbd_save");
    ASSERT_TRUE(bench.wait_for([&] { return page->findChild<QPushButton *>("pbutton_quorbd_refresh")->isEnabled(); }));
    EXPECT_FALSE(save->isEnabled());
    EXPECT_EQ(page->findChild<QComboBox *>("cbox_quorbd_ll")->currentText(), "Info");

    page->findChild<QLineEdit *>("ledit_quorbd_secret")->setText("x=1;%");
    save->click();
    EXPECT_EQ(bench.take_message(), "Saved configuration successfully, will now restart Quorb Daemon.");
    EXPECT_EQ(
        board.read_file("/etc/quorbd.conf"),
        "future.option = 50%off\nlisten.address = ::\npoll_delay.spi = 50\nlisten.plain_port = 4223\n"
        "listen.websocket_port = 0\nauthentication.secret = x=1;%\nlog.level = info\nled_trigger.green = heartbeat\n"
        "led_trigger.red = off\npoll_delay.rs485 = 4000\n\n");
}

TEST_F(Settings, ADaemonsFileThatWasNotReadIsNeverWritten) {
    std::filesystem::remove(board.folder() / "etc/quorbd.conf");
    QWidget *page = open("tab_quorbd");
    EXPECT_EQ(bench.take_message(), "Error opening quorbd config file.");
    page->findChild<QLineEdit *>("ledit_quorbd_secret")->setText("secret");
    EXPECT_FALSE(page->findChild<QPushButton *>("pbutton_quorbd_save")->isEnabled());
}

TEST_F(Settings, ServicesAreSwitchedOnTheBoard) {
    board.write_file("/etc/qn_image_version", "1.14 (full)");
    QWidget *page = open("tab_services");
    auto *save = page->findChild<QPushButton *>("pbutton_services_save");
    EXPECT_FALSE(save->isEnabled());
    page->findChild<QAbstractButton *>("chkbox_server_monitoring")->click();
    page->findChild<QAbstractButton *>("chkbox_mobile_internet")->click();
    save->click();
    EXPECT_EQ(bench.take_message(), "Saved configuration successfully, will now reboot OXA Quorb.");
    EXPECT_EQ(board.read_file("/etc/qn_server_monitoring_enabled"), "");
    EXPECT_EQ(board.read_file("/etc/qn_mobile_internet_enabled"), "");
    const std::string calls = board.read_file("/var/log/calls");
    EXPECT_NE(calls.find("enable apache2"), std::string::npos) << calls;
}

TEST_F(Settings, AnOldImageOffersWhatItHas) {
    board.write_file("/etc/qn_image_version", "1.5 (full)");
    QWidget *page = open("tab_services");
    EXPECT_TRUE(page->findChild<QWidget *>("chkbox_gpu")->isEnabled());
    const auto *monitoring = page->findChild<QAbstractButton *>("chkbox_server_monitoring");
    EXPECT_FALSE(monitoring->isEnabled());
    EXPECT_EQ(monitoring->text(), "Server Monitoring (Image Version >= 1.6 required)");
}
