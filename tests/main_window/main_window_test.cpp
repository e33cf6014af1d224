#include "tests/main_window/window_fixture.h"

#include <semaphore>

#include <QScrollArea>
#include <QScrollBar>
#include <QTimer>

#include "bindings/quorb_master.h"
#include "bindings/quorblet_dual_button.h"
#include "bindings/quorblet_dual_button_v2.h"
#include "bindings/quorblet_temperature_v2.h"
#include "core/inventory.h"
#include "core/job.h"
#include "data_logger/windows/setup_dialog.h"
#include "main_window/device_tree.h"
#include "plugin_system/plugin_base.h"
#include "plugin_system/tab_window.h"
#include "widgets/wheel_filter.h"

namespace {

struct WatchedSearch final : FakeSearch {
    explicit WatchedSearch(bool &running) : running(running) {}
    void start() override { running = true; }
    void stop() override { running = false; }

    bool &running;
};

LatestFirmwares latest_dual_button(const Version &version) {
    return {.plugin_infos = {{"dual_button", {.name = "Dual Button", .firmware_version_latest = version}}}};
}

} // namespace

class MainWindowTest : public WindowTest {
protected:
    ServerAccess fake_server() {
        return {.make_update_search = [this](auto deliver) {
            search_found = deliver;
            return std::make_unique<WatchedSearch>(searching);
        }};
    }

    std::function<void(const UpdateSearch::Result &)> search_found;
    bool searching = false;
};

TEST_F(MainWindowTest, MarksUpdates) {
    simulator.plug<QuorbMaster>("6abc", {.position = '0'});
    simulator.plug<QuorbletDualButton>("xyz", {.parent = "6abc", .position = 'b', .firmware = {2, 0, 1}});
    open(fake_server());
    connect_to_simulator(2);
    EXPECT_TRUE(searching);

    search_found(latest_dual_button({2, 0, 2}));
    EXPECT_SOON(rows().last() == "  Dual Button Quorblet|xyz|B|2.0.1|2.0.2");
    window->findChild<DeviceTree *>()->update_tree_view();
    EXPECT_TRUE(find<QWidget>("button_updates_available")->isVisible());
    click("button_updates_available");
    const auto *updates = window->findChild<UpdatesWindow *>();
    const auto *pages = updates->findChild<QTabWidget *>("tab_widget");
    EXPECT_EQ(pages->tabText(pages->currentIndex()), "Updates");
    window->show_plugin("xyz");
    click("button_update");
    EXPECT_EQ(pages->tabText(pages->currentIndex()), "Quorblet");
    EXPECT_EQ(updates->findChild<QLineEdit *>("edit_uid")->text(), "xyz");

    search_found(6);
    EXPECT_SOON(status() ==
                "Update information could not be downloaded from download.quorb.example.<br/>Will retry later.");
    EXPECT_SOON(rows().last() == "  Dual Button Quorblet|xyz|B|2.0.1");
    window->hide_status("mainwindow_hotplug");
    EXPECT_NE(status(), "") << "another message";
    search_found(latest_dual_button({2, 0, 1}));
    EXPECT_EQ(status(), "");

    search_found(6);
    EXPECT_SOON(status() != "");
    click("check_auto_search_for_updates");
    EXPECT_FALSE(searching);
    EXPECT_EQ(status(), "") << "there is no retry";
}

TEST_F(MainWindowTest, TheKeyboardWalksThroughAllTabs) {
    simulator.plug<QuorbletTemperatureV2>("x", {.parent = "6abc", .position = 'a'});
    simulator.plug<QuorbletTemperatureV2>("y", {.parent = "6abc", .position = 'b'});
    open(fake_server());
    connect_to_simulator(2);
    auto *tab_widget = window->findChild<QTabWidget *>();
    tab_widget->setCurrentIndex(1);
    QTest::keyClick(find<QComboBox>("combo_status_led"), Qt::Key_Tab, Qt::ControlModifier);
    EXPECT_EQ(tab_widget->currentIndex(), 2);
    QTest::keyClick(find<QComboBox>("combo_status_led"), Qt::Key_Backtab, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ(tab_widget->currentIndex(), 1);
}

TEST_F(WindowTest, TheTabKeyGoesThroughTheInfoBarRowByRow) {
    simulator.plug("gps_v2", "abc", {.parent = "6abc", .position = 'a'});
    open();
    connect_to_simulator(1);
    window->show_plugin("abc");
    click("button_more");
    find<QComboBox>("combo_status_led")->setFocus();
    QStringList names;
    for (int i = 0; i < 4; ++i) {
        QTest::keyClick(window->focusWidget(), Qt::Key_Tab);
        names += window->focusWidget()->objectName();
    }
    EXPECT_EQ(names.join(' '), "button_reset button_more button_parent combo_fix_led");
}

TEST_F(MainWindowTest, TabsScrollWhereTheWindowIsTooSmall) {
    simulator.plug<QuorbletTemperatureV2>("x", {.parent = "6abc", .position = 'a'});
    open(fake_server());
    EXPECT_EQ(window->focusWidget(), find<QWidget>("button_connect"));
    const QSize smallest = window->minimumSizeHint();
    connect_to_simulator(1);
    auto *tab_widget = window->findChild<QTabWidget *>();
    tab_widget->setCurrentIndex(1);
    EXPECT_EQ(window->minimumSizeHint(), smallest);
    EXPECT_EQ(tab_widget->tabToolTip(1).remove('\n'), "<p>UID: x<br>Connected to: 6abc<br>Position: A</p>");

    auto *area = tab_widget->currentWidget()->findChild<QScrollArea *>();
    EXPECT_SOON(!area->verticalScrollBar()->isVisible() && !area->horizontalScrollBar()->isVisible());
    window->resize(smallest);
    EXPECT_SOON(area->verticalScrollBar()->isVisible());
    window->resize(950, 600);
    EXPECT_SOON(!area->verticalScrollBar()->isVisible());
    QTest::mouseClick(area->viewport(), Qt::LeftButton);
    EXPECT_FALSE(area->hasFocus() || area->viewport()->hasFocus());
}

TEST_F(MainWindowTest, ClosingTheWindowAsksBeforeItStopsTheDataLogger) {
    open();
    connect_to_simulator(0);
    click("button_data_logger");
    click("button_start_logging");
    auto *logger = window->findChild<SetupDialog *>();
    ASSERT_TRUE(logger->is_logging());

    const auto close = [&](QMessageBox::StandardButton answer) {
        QTimer::singleShot(0, window.get(),
                           [this, answer] { window->findChild<QMessageBox *>()->button(answer)->click(); });
        window->close();
    };
    close(QMessageBox::No);
    EXPECT_TRUE(window->isVisible());
    EXPECT_TRUE(logger->is_logging());
    close(QMessageBox::Yes);
    EXPECT_FALSE(window->isVisible() || logger->isVisible());
    EXPECT_FALSE(logger->is_logging());
}

TEST_F(WindowTest, JobsCleanUpBeforeItDisconnects) {
    SimulatedDevice &simulated = simulator.plug("dual_button_v2", "abc");
    open();
    auto *button = find<QPushButton>("button_connect");
    const std::pair<const char *, std::function<void()>> endings[] = {{"Disconnect", [&] { button->click(); }},
                                                                      {"close", [&] { window->close(); }}};
    for (const auto &[name, end] : endings) {
        SCOPED_TRACE(name);
        simulated.set("get_status_led_config", 3);
        connect_to_simulator(1);
        const QuorbletDualButtonV2 device("abc", inventory().get_device_info("abc")->plugin->connection());
        std::binary_semaphore running(0);
        run_job(window.get(), [&running, device] {
            require_clean_up();
            running.release();
            while (!job_token().stop_requested())
                device.get_status_led_config();
            for (int call = 0; call < 500; ++call) // takes longer than to disconnect
                device.get_status_led_config();
            device.set_status_led_config(0);
        });
        running.acquire();
        end();
        EXPECT_SOON(simulated.get("get_status_led_config") == 0);
        EXPECT_SOON(button->text() == "Connect");
    }
}

TEST_F(WindowTest, ASecondClickDisconnectsWithoutCleanUp) {
    simulator.plug("dual_button_v2", "abc");
    open();
    connect_to_simulator(1);
    auto clean_up = std::make_unique<SlowCleanUp>(window.get());
    auto *button = find<QPushButton>("button_connect");
    button->click();
    EXPECT_EQ(button->text(), "Disconnect");
    button->click();
    EXPECT_EQ(button->text(), "Connect");
    clean_up.reset();
    wait_for_jobs();
}

TEST_F(WindowTest, LookingAtATabChangesNothing) {
    SimulatedDevice &button = simulator.plug("dual_button_v2", "abc");
    button.set("get_status_led_config", 3);
    const WheelFilter filter(qApp);
    open();
    connect_to_simulator(1);
    window->activateWindow();
    auto *tab_widget = window->findChild<QTabWidget *>();
    tab_widget->currentWidget()->setFocus();
    tab_widget->setCurrentIndex(1);
    auto *led = find<QComboBox>("combo_status_led");
    EXPECT_SOON(led->currentText() == "Show Status");

    QTest::keyClick(window->focusWidget(), Qt::Key_Up);
    const QPointF inside = led->rect().center();
    QWheelEvent wheel(inside, led->mapToGlobal(inside.toPoint()), {}, {0, 120}, Qt::NoButton, Qt::NoModifier,
                      Qt::NoScrollPhase, false);
    QApplication::sendEvent(led, &wheel);
    EXPECT_EQ(led->currentText(), "Show Status");
}

TEST_F(WindowTest, AClickThatDisablesTheLastButtonKeepsTheFocusInTheTab) {
    simulator.plug("dual_button", "abc").set("get_led_state", {3, 3}); // both LEDs are off
    open();
    connect_to_simulator(1);
    window->show_plugin("abc");
    auto *tab = static_cast<TabWindow *>(window->findChild<QTabWidget *>()->currentWidget());
    auto *last = tab->findChildren<QPushButton *>("button_auto_toggle").last();
    const auto press_last = [&] {
        EXPECT_SOON(last->isEnabled());
        last->setFocus();
        last->click();
        EXPECT_FALSE(last->isEnabled());
    };
    press_last();
    EXPECT_EQ(window->focusWidget(), tab) << "the next key press would detach the tab";

    tab->untab();
    tab->window()->resize(300, 150);
    auto *scroll_bar = tab->findChild<QScrollArea *>()->verticalScrollBar();
    EXPECT_SOON(scroll_bar->maximum() > 0);
    scroll_bar->setValue(scroll_bar->maximum());
    tab->findChildren<QPushButton *>("button_led_on").last()->click(); // enables the last one again
    press_last();
    EXPECT_EQ(tab->window()->focusWidget(), tab) << "the next key press would use the info bar";
    EXPECT_EQ(scroll_bar->value(), scroll_bar->maximum()) << "the button is still in view";
}

TEST_F(WindowTest, AModuleInItsBootloaderKeepsTheFocusInTheTab) {
    SimulatedDevice &module = simulator.plug("dual_button_v2", "abc");
    open();
    connect_to_simulator(1);
    window->activateWindow();
    window->show_plugin("abc");
    auto *led_on = find<QPushButton>("button_led_on");
    EXPECT_SOON(led_on->isEnabled());
    led_on->setFocus();
    EXPECT_SOON(led_on->hasFocus());
    module.set("get_bootloader_mode", 0);
    EXPECT_SOON(!led_on->isVisible());
    EXPECT_EQ(window->focusWidget(), window->findChild<QTabWidget *>()->currentWidget());
}

class HalfTypedNumber : public WindowTest {
protected:
    // Types the beginning of "12000".
    HalfTypedNumber() {
        simulator.plug("temperature", "xyz");
        open();
        connect_to_simulator(2);
        window->activateWindow();
        window->show_plugin("abc");
        velocity = find<QSpinBox>("spin_velocity");
        EXPECT_SOON(velocity->isEnabled());
        velocity->setFocus();
        EXPECT_SOON(velocity->hasFocus());
        velocity->selectAll();
        QTest::keyClicks(velocity, "12");
    }

    SimulatedDevice &motor = simulator.plug("dc", "abc");
    QSpinBox *velocity;
};

TEST_F(HalfTypedNumber, IsDroppedWhenAnotherDeviceIsRemoved) {
    simulator.unplug("xyz"); // shows the setup page
    EXPECT_SOON(!velocity->hasFocus());
    QTest::keyClicks(window->focusWidget(), "000\r"); // the user goes on typing
    EXPECT_EQ(text("button_connect"), "Disconnect");

    const size_t reads = motor.requests("get_velocity").size();
    window->show_plugin("abc");
    EXPECT_SOON(motor.requests("get_velocity").size() > reads); // runs after all writes
    EXPECT_EQ(motor.get("get_velocity"), 0);
    EXPECT_EQ(velocity->value(), 0);
}

TEST_F(HalfTypedNumber, IsDroppedWhenALateCleanUpDisconnects) {
    {
        const SlowCleanUp job(window.get());
        find<QAbstractButton>("button_connect")->click();
        EXPECT_TRUE(velocity->hasFocus());
    }
    EXPECT_SOON(text("button_connect") == "Connect");
    EXPECT_TRUE(motor.requests("set_velocity").empty());
}

TEST_F(HalfTypedNumber, IsDroppedWhenTheProgramEnds) {
    window->shut_down();
    EXPECT_TRUE(motor.requests("set_velocity").empty());
}

class HalfTypedNumberWhileLogging : public HalfTypedNumber {
protected:
    HalfTypedNumberWhileLogging() {
        click("button_data_logger");
        click("button_start_logging");
        EXPECT_SOON(motor.get("get_velocity") == 12) << "the user has left the field";
        focus_velocity();
        velocity->setKeyboardTracking(false); // as in some fields whose number changes others
        QTest::keyClicks(velocity, "0");
    }

    void focus_velocity() {
        window->activateWindow();
        velocity->setFocus();
        EXPECT_SOON(velocity->hasFocus());
    }
    // Closes the window, and answers that the program isn't to end.
    void close_and_refuse(const std::function<void()> &meanwhile = [] {}) {
        QTimer::singleShot(0, window.get(), [&] {
            EXPECT_SOON(!velocity->hasFocus());
            meanwhile();
            window->findChild<QMessageBox *>()->button(QMessageBox::No)->click();
        });
        window->close();
    }
};

TEST_F(HalfTypedNumberWhileLogging, CanBeFinishedAfterTheQuestion) {
    close_and_refuse();
    focus_velocity();
    QTest::keyClicks(velocity, "00\r");
    EXPECT_SOON(motor.get("get_velocity") == 12000);
    EXPECT_EQ(motor.requests("set_velocity").size(), 2) << "12 and 12000, but not 120";
}

TEST_F(HalfTypedNumberWhileLogging, IsAppliedWhenTheFieldIsLeftAfterTheQuestion) {
    close_and_refuse();
    const QSignalSpy changed(velocity, qOverload<int>(&QSpinBox::valueChanged));
    focus_velocity();
    window->setFocus();
    EXPECT_SOON(motor.get("get_velocity") == 120);
    EXPECT_EQ(changed.size(), 1);
}

TEST_F(HalfTypedNumberWhileLogging, CanBeFinishedInADetachedTab) {
    auto *tab = qobject_cast<TabWindow *>(window->findChild<QTabWidget *>()->currentWidget());
    tab->untab();
    tab->activateWindow();
    velocity->setFocus();
    EXPECT_SOON(velocity->hasFocus());
    const size_t writes = motor.requests("set_velocity").size();
    velocity->selectAll();
    QTest::keyClicks(velocity, "34");
    close_and_refuse([this] {
        window->show_plugin("xyz"); // changes the current tab of the main window
    });
    window->activateWindow(); // as window managers do after the question
    EXPECT_SOON(window->isActiveWindow());
    tab->activateWindow();
    EXPECT_SOON(velocity->hasFocus());
    QTest::keyClicks(velocity, "0\r");
    EXPECT_SOON(motor.get("get_velocity") == 340);
    EXPECT_EQ(motor.requests("set_velocity").size(), writes + 1) << "340, but not 34";
}

TEST_F(HalfTypedNumberWhileLogging, IsDroppedWhenTheTabIsLeftDuringTheQuestion) {
    close_and_refuse([this] {
        simulator.unplug("xyz"); // shows the setup page
        EXPECT_SOON(!velocity->isVisible());
    });
    EXPECT_EQ(velocity->value(), 12);
    EXPECT_EQ(motor.requests("set_velocity").size(), 1);
}
