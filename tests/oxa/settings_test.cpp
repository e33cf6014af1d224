#include "oxa/settings/date_time.h"
#include "oxa/settings/file_system.h"
#include "tests/oxa/settings_fixture.h"

#include <QComboBox>
#include <QDateTimeEdit>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QSpinBox>

TEST_F(Settings, TheDaemonsFileKeepsWhatThisPageDoesNotKnow) {
    board.write_file("/etc/quorbd.conf",
                     "# comment\nfuture.option = 50%off\nlisten.address = ::\npoll_delay.spi = 10\n");
    QWidget *page = open_settings("tab_quorbd");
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
    QWidget *page = open_settings("tab_quorbd");
    EXPECT_EQ(bench.take_message(), "Error opening quorbd config file.");
    page->findChild<QLineEdit *>("ledit_quorbd_secret")->setText("secret");
    EXPECT_FALSE(page->findChild<QPushButton *>("pbutton_quorbd_save")->isEnabled());
}

TEST_F(Settings, ServicesAreSwitchedOnTheBoard) {
    board.write_file("/etc/qn_image_version", "1.14 (full)");
    QWidget *page = open_settings("tab_services");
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
    QWidget *page = open_settings("tab_services");
    EXPECT_TRUE(page->findChild<QWidget *>("chkbox_gpu")->isEnabled());
    const auto *monitoring = page->findChild<QAbstractButton *>("chkbox_server_monitoring");
    EXPECT_FALSE(monitoring->isEnabled());
    EXPECT_EQ(monitoring->text(), "Server Monitoring (Image Version >= 1.6 required)");
}

TEST_F(Settings, TimeAndZoneOfTheBoard) {
    board.set_run("settings_time_get.py", {.output = "1709298309\n2024-03-01T14:05:09+01:00\nEurope/Berlin\n"});
    QWidget *page = open_settings("tab_datetime");
    auto *zone = page->findChild<QComboBox *>("time_timezone_oxa");
    ASSERT_TRUE(bench.wait_for([&] { return zone->currentText() == "Europe/Berlin"; }));
    EXPECT_EQ(page->findChild<QDateEdit *>("time_date_oxa")->date(), QDate(2024, 3, 1));
    EXPECT_EQ(page->findChild<QTimeEdit *>("time_time_oxa")->time().hour(), 14);

    zone->setCurrentText("Asia/Tokyo");
    page->findChild<QPushButton *>("save_timezone_button")->setEnabled(true);
    page->findChild<QPushButton *>("save_timezone_button")->click();
    EXPECT_TRUE(board.wait_for([&] {
        std::error_code error;
        return std::filesystem::read_symlink(board.folder() / "etc/localtime", error) ==
               "/usr/share/zoneinfo/Asia/Tokyo";
    }));
}

TEST(DateTimeTexts, Offsets) {
    EXPECT_EQ(oxa::format_time_utc_offset(-270 * 60), "UTC-04:30");
    EXPECT_EQ(oxa::format_time_utc_offset(0), "UTC+0");
    EXPECT_EQ(oxa::convert_from_posix("Etc/GMT-2"), "UTC+2");
    EXPECT_EQ(oxa::convert_from_posix("Etc/GMT+5"), "UTC-5");
    EXPECT_EQ(oxa::convert_from_posix("GMT"), "GMT");
}

TEST(FileSystemUtilization, OfTheWholeCard) {
    const std::pair<const char *, int> CASES[] = {
        {R"({"card_size":15523840,"p1_start":2048,"p1_size":7372800,"ext3_size":7340032})", 48},
        {R"({"card_size":1000,"p1_start":0,"p1_size":941,"ext3_size":941})", 100},
        {R"({"card_size":2048,"p1_start":2048,"p1_size":1,"ext3_size":1})", 100},
        {"no report", 100}};
    for (const auto &[report, percent] : CASES)
        EXPECT_EQ(oxa::get_utilization(report), percent) << report;
}

TEST_F(Settings, TheFileSystemGrowsWithTheNextStart) {
    QWidget *page = open_settings("tab_filesystem");
    auto *expand = page->findChild<QPushButton *>("pbutton_fs_expand");
    ASSERT_TRUE(bench.wait_for([&] { return expand->isEnabled(); }));
    EXPECT_EQ(page->findChild<QProgressBar *>("pbar_fs_capacity_utilization")->value(), 48);
    expand->click();
    EXPECT_EQ(bench.take_message(), "File system expansion will be complete after reboot, rebooting OXA Quorb now.");
    EXPECT_EQ(board.read_file("/sys/block/mmcblk0/mmcblk0p1/size"), "15521792\n");
    EXPECT_TRUE(board.wait_for(
        [&] { return board.read_file("/var/log/calls").find("resize2fs -p /dev/mmcblk0p1") != std::string::npos; }));
}
