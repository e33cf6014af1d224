#include "oxa/board/script_runner.h"
#include "oxa/settings/date_time.h"
#include "oxa/settings/file_system.h"
#include "tests/oxa/settings_fixture.h"

#include <QAbstractScrollArea>
#include <QAccessible>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QSpinBox>

static void switch_access_point(const oxa::Session &session, bool on) {
    json wish;
    for (const char *service :
         {"gpu", "desktopenv", "webserver", "splashscreen", "ap", "servermonitoring", "openhab", "mobileinternet"})
        wish[service] = service == std::string("gpu") || (on && service == std::string("ap"));
    oxa::ScriptRunner(session).run("settings_services", {"APPLY", QString::fromStdString(wish.dump())});
}

TEST_F(Settings, SavingTheDaemonsSettingsKeepsUnknownOnes) {
    board.write_file("/etc/quorbd.conf",
                     "# comment\nfuture.option = 50%off\nlisten.address = ::\npoll_delay.spi = 10\n");
    QWidget *page = open_settings("tab_quorbd");
    auto *save = page->findChild<QPushButton *>("pbutton_quorbd_save");
    EXPECT_FALSE(page->findChild<QWidget *>("sbox_quorbd_lp")->isEnabled()) << "the file would replace what is typed";
    ASSERT_TRUE(bench.wait_for([&] { return page->findChild<QPushButton *>("pbutton_quorbd_refresh")->isEnabled(); }));
    EXPECT_FALSE(save->isEnabled());
    EXPECT_EQ(page->findChild<QComboBox *>("cbox_quorbd_ll")->currentText(), "Info");

    auto *secret = page->findChild<QLineEdit *>("ledit_quorbd_secret");
    secret->setText("x=1\n;%");
    save->click();
    EXPECT_EQ(bench.take_message(), "Settings must not contain control characters");
    secret->setText("x=1 ");
    save->click();
    EXPECT_EQ(bench.take_message(), "The secret must not begin or end with a space.");
    secret->setText("x=1;%");
    const std::string before = board.read_file("/etc/quorbd.conf");
    board.set_free_space(100);
    save->click();
    EXPECT_EQ(bench.take_message(), "Error writing quorbd config file.");
    EXPECT_EQ(board.read_file("/etc/quorbd.conf"), before) << "never half of it";
    board.set_free_space(1 << 30);
    save->click();
    EXPECT_EQ(bench.take_message(), "Saved configuration successfully, will now restart Quorb Daemon.");
    EXPECT_EQ(
        board.read_file("/etc/quorbd.conf"),
        "future.option = 50%off\nlisten.address = ::\npoll_delay.spi = 50\nlisten.plain_port = 4223\n"
        "listen.websocket_port = 0\nauthentication.secret = x=1;%\nlog.level = info\nled_trigger.green = heartbeat\n"
        "led_trigger.red = off\npoll_delay.rs485 = 4000\n\n");
    EXPECT_EQ(std::filesystem::status(board.folder() / "etc/quorbd.conf").permissions(), std::filesystem::perms(0600))
        << "nobody else may read the secret";
}

TEST_F(Settings, TheDaemonsSettingsCannotBeSavedBeforeTheyAreRead) {
    std::filesystem::remove(board.folder() / "etc/quorbd.conf");
    QWidget *page = open_settings("tab_quorbd");
    EXPECT_EQ(bench.take_message(), "Error opening quorbd config file.");
    page->findChild<QLineEdit *>("ledit_quorbd_secret")->setText("secret");
    EXPECT_FALSE(page->findChild<QPushButton *>("pbutton_quorbd_save")->isEnabled());
}

TEST_F(Settings, TheDaemonsSettingsCannotBeSavedAfterAFailedRefresh) {
    QWidget *page = open_settings("tab_quorbd");
    auto *refresh = page->findChild<QPushButton *>("pbutton_quorbd_refresh");
    ASSERT_TRUE(bench.wait_for([&] { return refresh->isEnabled(); }));
    auto *secret = page->findChild<QLineEdit *>("ledit_quorbd_secret");
    secret->setText("first");
    EXPECT_TRUE(page->findChild<QPushButton *>("pbutton_quorbd_save")->isEnabled());

    board.fail("open_file", {.error_code = QuorbOXA::ERROR_CODE_ACCESS_DENIED, .about = "/etc/quorbd.conf"});
    refresh->click();
    EXPECT_EQ(bench.take_message(), "Error opening quorbd config file.");
    secret->setText("second");
    EXPECT_FALSE(page->findChild<QPushButton *>("pbutton_quorbd_save")->isEnabled());
}

TEST_F(Settings, ADetachedTabCannotBeUsedWhileItSaves) {
    QWidget *page = open_settings("tab_quorbd");
    tab->device_info()->tab_window->untab();
    auto *refresh = page->findChild<QPushButton *>("pbutton_quorbd_refresh");
    ASSERT_TRUE(bench.wait_for([&] { return refresh->isEnabled(); }));
    page->findChild<QSpinBox *>("sbox_quorbd_lp")->setValue(4224);
    page->findChild<QPushButton *>("pbutton_quorbd_save")->click();
    EXPECT_FALSE(refresh->isEnabled()) << "it would show the old settings";
    EXPECT_TRUE(bench.wait_for([&] { return page->findChild<QMessageBox *>() != nullptr; }));
    EXPECT_TRUE(refresh->isEnabled());
}

// There is no message, because the tab is removed as well.
TEST_F(Settings, AnExpiredSessionCausesNoErrorMessage) {
    const QPointer page = open_settings("tab_quorbd");
    const QPointer refresh = page->findChild<QPushButton *>("pbutton_quorbd_refresh");
    ASSERT_TRUE(bench.wait_for([&] { return refresh->isEnabled(); }));
    board.reboot();
    refresh->click();
    EXPECT_TRUE(bench.wait_for([&] { return !refresh || refresh->isEnabled(); }));
    EXPECT_FALSE(bench.tabs.findChild<QMessageBox *>());
}

TEST_F(Settings, WrappedTextsDoNotEnlargeTheWindow) {
    open_settings("tab_openhab");
    EXPECT_LT(pages->heightForWidth(900), pages->tabBar()->sizeHint().height()) << "its titles can scroll";
}

TEST_F(Settings, ScreenReadersHaveANameForEachField) {
    QWidget *page = open_settings("tab_server_monitoring", "servermonitoring");
    EXPECT_TRUE(soon([&] { return page->findChild<QWidget *>("sarea_sm")->isEnabled(); }));
    for (QWidget *field : find<QWidget>("tab_settings")->findChildren<QWidget *>()) {
        const bool takes_input = (field->focusPolicy() & Qt::TabFocus) && !field->focusProxy() &&
                                 !qobject_cast<QAbstractScrollArea *>(field) && !field->objectName().startsWith("qt_");
        if (takes_input) {
            EXPECT_NE(QAccessible::queryAccessibleInterface(field)->text(QAccessible::Name), "")
                << field->objectName().toStdString();
        }
    }
}

TEST_F(Settings, SwitchesServicesOnAndOff) {
    board.write_file("/etc/qn_image_version", "1.14 (full)");
    QWidget *page = open_settings("tab_services");
    auto *save = page->findChild<QPushButton *>("pbutton_services_save");
    EXPECT_FALSE(save->isEnabled());
    page->findChild<QAbstractButton *>("chkbox_server_monitoring")->click();
    page->findChild<QAbstractButton *>("chkbox_mobile_internet")->click();
    save->click();
    ASSERT_TRUE(bench.wait_for([&] { return bench.tabs.findChild<QMessageBox *>() != nullptr; }));
    EXPECT_EQ(board.read_file("/etc/qn_server_monitoring_enabled"), "");
    EXPECT_EQ(board.read_file("/etc/qn_mobile_internet_enabled"), "");
    EXPECT_TRUE(has_called("systemctl enable apache2"));
    wait_for_scripts();
    EXPECT_FALSE(has_called("systemctl reboot")) << "the user is still reading that it will happen";
    EXPECT_EQ(accept_message(), "Saved configuration successfully, will now reboot OXA Quorb.");
    EXPECT_TRUE(board.wait_for([&] { return has_called("systemctl reboot"); }));
}

TEST_F(Settings, RebootsEvenIfTheMessageIsClosedByItsX) {
    board.write_file("/etc/qn_image_version", "1.14 (full)");
    QWidget *page = open_settings("tab_services");
    page->findChild<QAbstractButton *>("chkbox_gpu")->click();
    page->findChild<QPushButton *>("pbutton_services_save")->click();
    ASSERT_TRUE(bench.wait_for([&] { return bench.tabs.findChild<QMessageBox *>() != nullptr; }));
    bench.tabs.findChild<QMessageBox *>()->close();
    EXPECT_TRUE(board.wait_for([&] { return has_called("systemctl reboot"); }));
}

// A viewer that is connected by Wi-Fi loses its connection and couldn't request the reboot any more.
TEST_F(Settings, ANewAccessPointRebootsTheBoardByItself) {
    board.write_file("/etc/qn_image_version", "1.14 (full)");
    board.write_file("/usr/bin/sleep", "#!/bin/sh\n[ $1 != 60 ] || echo sleep 60 >>/var/log/calls\n", 0755);
    const oxa::Session session(QuorbOXA("oxa", bench.ipcon));
    switch_access_point(session, true);
    EXPECT_TRUE(board.wait_for([&] { return has_called("nmcli radio wifi off\nsleep 60\nsystemctl reboot"); }));
}

TEST_F(Settings, OnlySwitchingTheAccessPointChangesTheInterfacesFile) {
    const std::string path = "/etc/network/interfaces", mine = "auto eth0\niface eth0 inet dhcp\n", ap = "auto wlan0\n";
    const oxa::Session session(QuorbOXA("oxa", bench.ipcon));
    const auto after = [&](bool on) {
        switch_access_point(session, on);
        return board.read_file(path);
    };
    board.write_file("/etc/qn_image_version", "1.9 (full)");
    board.write_file("/etc/modules", "");
    board.write_file(path, mine);
    EXPECT_EQ(after(false), mine);
    board.write_file(path + ".ap", ap);
    for (int times = 0; times < 2; ++times) {
        EXPECT_EQ(after(true), ap);
        EXPECT_NE(after(false).find("iface lo inet loopback"), std::string::npos);
    }
    EXPECT_EQ(after(true), ap);
    board.write_file(path, mine);
    EXPECT_EQ(after(true), mine);
}

TEST_F(Settings, OldImagesOfferOnlyTheServicesThatTheyHave) {
    board.write_file("/etc/qn_image_version", "1.5 (full)");
    QWidget *page = open_settings("tab_services");
    EXPECT_TRUE(page->findChild<QWidget *>("chkbox_gpu")->isEnabled());
    const auto *monitoring = page->findChild<QAbstractButton *>("chkbox_server_monitoring");
    EXPECT_FALSE(monitoring->isEnabled());
    EXPECT_EQ(monitoring->text(), "Server Monitoring (Image Version >= 1.6 required)");
}

TEST_F(Settings, ShowsAndSetsTimeAndTimeZone) {
    board.set_run("settings_time_get.py", {.output = "1709298309\n2024-03-01T14:05:09+01:00\nEurope/Berlin\n"});
    QWidget *page = open_settings("tab_datetime");
    auto *zone = page->findChild<QComboBox *>("time_timezone_oxa");
    EXPECT_FALSE(zone->isEnabled()) << "the answer would replace what is chosen";
    ASSERT_TRUE(bench.wait_for([&] { return zone->currentText() == "Europe/Berlin"; }));
    EXPECT_TRUE(zone->isEnabled());
    EXPECT_EQ(page->findChild<QDateEdit *>("time_date_oxa")->date(), QDate(2024, 3, 1));
    EXPECT_EQ(page->findChild<QTimeEdit *>("time_time_oxa")->time().hour(), 14);

    board.write_file("/etc/timezone", "Europe/Berlin\n");
    bench.ipcon.set_timeout(0.5);
    board.fail("spawn_process", {.no_answer = true, .about = "/bin/sh"});
    zone->setCurrentText("Asia/Tokyo");
    page->findChild<QPushButton *>("save_timezone_button")->setEnabled(true);
    page->findChild<QPushButton *>("save_timezone_button")->click();
    EXPECT_FALSE(zone->isEnabled());
    board.set_run("settings_time_get.py", {.output = "1709298309\n2024-03-01T22:05:09+09:00\nJapan\n"});
    EXPECT_TRUE(bench.wait_for([&] { return zone->currentText() == "Japan"; }));
    EXPECT_FALSE(bench.tabs.findChild<QMessageBox *>()) << "only the answer was late";
    EXPECT_EQ(std::filesystem::read_symlink(board.folder() / "etc/localtime"), "/usr/share/zoneinfo/Asia/Tokyo");
    EXPECT_EQ(board.read_file("/etc/timezone"), "Asia/Tokyo\n");
}

TEST_F(Settings, ShowsTimeZonesThatThisComputerDoesNotKnow) {
    board.set_run("settings_time_get.py", {.output = "1709298309\n2024-03-01T15:05:09+02:00\nEurope/Elsewhere\n"});
    QWidget *page = open_settings("tab_datetime");
    auto *zone = page->findChild<QComboBox *>("time_timezone_oxa");
    ASSERT_TRUE(bench.wait_for([&] { return zone->currentText() == "Europe/Elsewhere"; }));
    EXPECT_TRUE(page->findChild<QWidget *>("oxa_reconfigure_label")->isHidden());
    const auto *time = page->findChild<QTimeEdit *>("time_time_oxa");
    EXPECT_TRUE(bench.wait_for([&] { return time->time() >= QTime(15, 5, 10); })) << "it ticks";
    EXPECT_LT(time->time(), QTime(15, 6));
}

TEST_F(Settings, SetsNoTimeZoneThatTheBoardDoesNotKnow) {
    board.set_run("settings_time_get.py", {.output = "1709298309\n2024-03-01T13:05:09+00:00\nEtc/UTC\n"});
    board.fail("open_file",
               {.error_code = QuorbOXA::ERROR_CODE_DOES_NOT_EXIST, .about = "/usr/share/zoneinfo/Asia/Tokyo"});
    QWidget *page = open_settings("tab_datetime");
    auto *zone = page->findChild<QComboBox *>("time_timezone_oxa");
    ASSERT_TRUE(bench.wait_for([&] { return zone->currentText() == "Etc/UTC"; }));
    EXPECT_FALSE(page->findChild<QWidget *>("oxa_reconfigure_label")->isVisible());
    QTest::keyClick(zone, Qt::Key_Return);
    EXPECT_EQ(zone->currentText(), "Etc/UTC") << "Enter chooses nothing";
    zone->setCurrentText("Asia/Tokyo");
    page->findChild<QPushButton *>("save_timezone_button")->click();
    EXPECT_EQ(bench.take_message(), "Error setting timezone.");
    EXPECT_EQ(std::filesystem::read_symlink(board.folder() / "etc/localtime"), "/usr/share/zoneinfo/Europe/Berlin");
}

TEST_F(Settings, TheScriptFindsTheTimeZone) {
    const std::pair<const char *, const char *> CASES[] = {{"../usr/share/zoneinfo/Asia/Tokyo", "Asia/Tokyo"},
                                                           {"/usr/share/zoneinfo/Etc/GMT-2", "UTC+2"}};
    for (const auto &[link, zone] : CASES) {
        std::filesystem::remove(board.folder() / "etc/localtime");
        std::filesystem::create_symlink(link, board.folder() / "etc/localtime");
        const oxa::Session session(QuorbOXA("oxa", bench.ipcon));
        EXPECT_EQ(oxa::ScriptRunner(session).run("settings_time_get").split('\n').value(2), zone);
    }
}

TEST(DateTimeTexts, RecogniseNamesOfTimeZones) {
    for (const char *zone : {"Europe/Berlin", "US/Eastern", "Europe/Kiev", "Etc/UTC", "GMT", "EST5EDT", "Etc/GMT-2"})
        EXPECT_TRUE(oxa::is_time_zone(zone)) << zone;
    for (const char *text : {"", "IST-5:30", "JST-9", "AEST-10AEDT", "UTC+2", "UTC+05:30", "not set", "local"})
        EXPECT_FALSE(oxa::is_time_zone(text)) << text;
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

TEST_F(Settings, ExpandsTheFileSystemAtTheNextBoot) {
    QWidget *page = open_settings("tab_filesystem");
    auto *expand = page->findChild<QPushButton *>("pbutton_fs_expand");
    ASSERT_TRUE(bench.wait_for([&] { return expand->isEnabled(); }));
    EXPECT_EQ(page->findChild<QProgressBar *>("pbar_fs_capacity_utilization")->value(), 48);
    expand->click();
    EXPECT_EQ(accept_message(), "File system expansion will be complete after reboot, rebooting OXA Quorb now.");
    EXPECT_EQ(board.read_file("/sys/block/mmcblk0/mmcblk0p1/size"), "15521792\n");
    EXPECT_TRUE(board.wait_for(
        [&] { return board.read_file("/var/log/calls").find("resize2fs -p /dev/mmcblk0p1") != std::string::npos; }));
}
