#include <atomic>
#include <semaphore>

#include <gmock/gmock.h>

#include "bindings/quorb_master.h"
#include "bindings/quorblet_dual_button.h"
#include "bindings/quorblet_dual_button_v2.h"
#include "core/exception_reporter.h"
#include "plugin_system/comcu_plugin_base.h"
#include "tests/support/tab_bench.h"

using testing::ElementsAre;

namespace {

// Logs the calls of its hooks, and its signals.
class RecordingTab : public PluginBase {
public:
    RecordingTab(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info)
        : PluginBase({}, ipcon, std::move(info), {"Recording", "recording"}) {
        connect(this, &PluginBase::started, [this] { log += "started"; });
        connect(this, &PluginBase::stopped, [this] { log += "stopped"; });
    }

    QStringList log;

private:
    void start() override {
        log += "start";
        throw std::runtime_error("a start that fails");
    }
    void stop() override { log += "stop"; }
};

std::shared_ptr<DeviceInfo> make_info(const QString &uid) {
    auto info = make_device_info(QuorbletDualButton::DEVICE_IDENTIFIER, "a");
    info->uid = uid;
    return info;
}

QPushButton *find_button(QWidget *parent, const QString &text) {
    for (auto *button : parent->findChildren<QPushButton *>()) {
        if (button->text() == text)
            return button;
    }
    return nullptr;
}

QStringList status_texts(QWidget *tab) {
    QStringList texts;
    for (auto *label : tab->findChildren<QLabel *>("label_status"))
        texts += label->text();
    return texts;
}

} // namespace

TEST(Plugin, FollowsTheMainWindowThroughItsStates) {
    TabBench bench;
    RecordingTab tab(bench.ipcon, make_info("xyz"));
    const auto events = [&] { return std::exchange(tab.log, {}); };

    tab.pause_plugin();
    tab.resume_plugin();
    EXPECT_THAT(events(), ElementsAre()) << "a stopped tab ignores the connection";
    tab.start_plugin();
    tab.start_plugin();
    EXPECT_THAT(events(), ElementsAre("start", "started")) << "once, and its parts start although its own start failed";
    tab.pause_plugin();
    EXPECT_THAT(events(), ElementsAre("stop", "stopped"));
    tab.stop_plugin();
    EXPECT_THAT(events(), ElementsAre()) << "it had stopped already";

    // While the connection is lost, the tab waits until the main window resumes it.
    bench.simulator.refuse_connections(true);
    bench.simulator.close_connections();
    ASSERT_TRUE(
        bench.wait_for([&] { return bench.ipcon.get_connection_state() == IPConnection::CONNECTION_STATE_PENDING; }));
    tab.start_plugin();
    EXPECT_THAT(events(), ElementsAre());
    tab.resume_plugin();
    EXPECT_THAT(events(), ElementsAre("start", "started"));
}

TEST(Plugin, CountsFailedCallsInRed) {
    TabBench bench;
    QLabel title("Timeouts:"), count("0");
    RecordingTab tab(bench.ipcon, make_info("xyz"));
    tab.info_bar.label_timeouts_title = &title;
    tab.info_bar.label_timeouts = &count;
    tab.queue([]() -> int { throw Error(Error::TIMEOUT, "nobody there"); }, [](int) { FAIL(); });
    tab.queued([] { throw Error(Error::TIMEOUT, "nobody there"); }, OnFailure::count)();
    tab.queued([] { throw Error(Error::TIMEOUT, "nobody there"); }, OnFailure::ignore)();
    ASSERT_TRUE(bench.wait_for([&] { return count.text() == "2"; }));
    EXPECT_TRUE(count.styleSheet().contains("red"));
    EXPECT_TRUE(title.styleSheet().contains("red"));
}

TEST(PluginManager, ReplacesTabsThatCannotBeCreated) {
    TabBench bench;
    register_plugin({"broken", [](int identifier) { return identifier == 4711; },
                     [](IPConnection &, std::shared_ptr<DeviceInfo>) -> PluginBase * {
                         throw std::runtime_error("a tab that can't be built");
                     }});
    const PluginManager manager;
    const auto text_for = [&](int identifier, const QString &position) {
        auto info = make_device_info(identifier, position);
        info->uid = "xyz";
        info->position = position;
        info->device_identifier = identifier;
        info->firmware_version_installed = Version{2, 0, 1};
        const std::unique_ptr<PluginBase> tab(manager.create_plugin_instance(identifier, bench.ipcon, info));
        EXPECT_EQ(info->plugin, tab.get());
        return info->name + ": " + tab->findChild<QLabel *>()->text();
    };
    EXPECT_EQ(text_for(4711, "a"), "Error: An error occured while the tab for this Quorb or Quorblet was created.");
    EXPECT_EQ(text_for(4712, "c"), "Unknown: The Quorblet with\n\n   * Device Identifier: 4712\n   * UID: xyz\n"
                                   "   * Position: C\n   * FW Version: 2.0.1\n\nis not yet supported.\n\n"
                                   "Please update Quorb Viewer!");
    EXPECT_TRUE(text_for(1999, "0").startsWith("Unknown: The Quorb with"));
}

TEST(TabWindow, DetachesAndDocksTheTab) {
    TabBench bench;
    bench.simulator.plug<QuorbletDualButton>("abc");
    bench.simulator.plug<QuorbletDualButton>("abd");
    PluginBase *tab = bench.open("abc");
    bench.open("abd");
    TabWindow &window = *tab->device_info()->tab_window;
    QStringList log;
    window.add_callback_pre_untab([&](TabWindow &, int) { log += "replaced"; }, "a");
    window.add_callback_pre_untab([&](TabWindow &, int index) { log += "untab " + QString::number(index); }, "a");
    window.add_callback_post_tab([&](TabWindow &, int index) { log += "tab " + QString::number(index); }, "b");

    tab->stop_plugin();
    window.untab();
    ASSERT_TRUE(window.toplevel_window());
    EXPECT_EQ(window.toplevel_window()->windowTitle(),
              QString("Dual Button Quorblet - Quorb Viewer ") + QUORBV_VERSION);
    EXPECT_EQ(bench.tabs.currentIndex(), 0);
    EXPECT_EQ(tab->plugin_state(), PluginBase::PLUGIN_STATE_RUNNING) << "for as long as it is detached";
    QTest::mouseDClick(bench.tabs.tabBar()->tabButton(1, QTabBar::LeftSide), Qt::LeftButton);
    QApplication::processEvents();
    EXPECT_EQ(bench.tabs.count(), 2) << "the second half of a double click hits the icon of the next tab";

    const QPointer<QWidget> toplevel = window.toplevel_window();
    toplevel->close();
    EXPECT_EQ(tab->plugin_state(), PluginBase::PLUGIN_STATE_STOPPED);
    EXPECT_EQ(bench.tabs.indexOf(&window), 2) << "last";
    EXPECT_THAT(log, ElementsAre("untab 1", "tab 2"));
    EXPECT_TRUE(bench.wait_for([&] { return !toplevel; })) << "the empty window is deleted";
}

TEST(TabWindow, ShowsAvailableUpdates) {
    TabBench bench;
    bench.simulator.plug<QuorbletDualButton>("abc", {.firmware = {2, 0, 1}});
    TabWindow &window = *bench.open("abc")->device_info()->tab_window;
    const auto update_icon = [&] {
        return bench.tabs.tabBar()->tabButton(bench.tabs.indexOf(&window), QTabBar::RightSide);
    };
    EXPECT_FALSE(update_icon());
    LatestFirmwares latest;
    latest.plugin_infos["dual_button"].firmware_version_latest = {2, 0, 2};
    inventory().update_latest_fws(latest);
    ASSERT_TRUE(update_icon());
    QTest::mousePress(update_icon(), Qt::LeftButton);
    EXPECT_THAT(bench.log, ElementsAre("update 0 a"));

    window.untab();
    window.close_toplevel_window();
    EXPECT_TRUE(update_icon()) << "docking restores it";
    inventory().reset_latest_fws();
    EXPECT_FALSE(update_icon());
}

TEST(COMCUPlugin, RunsOnlyWhileTheFirmwareDoes) {
    TabBench bench;
    auto &device = bench.simulator.plug<QuorbletDualButtonV2>("abc");
    device.set("get_status_led_config", QuorbletDualButtonV2::STATUS_LED_CONFIG_SHOW_HEARTBEAT);
    auto *tab = dynamic_cast<COMCUPluginBase *>(bench.open("abc"));
    ASSERT_TRUE(tab);
    COMCUBootloader notice(tab->device_info());
    tab->widget_bootloader = &notice;

    // The LED configuration that was read is written back.
    EXPECT_EQ(bench.next_request(device, "set_status_led_config"),
              QuorbletDualButtonV2::STATUS_LED_CONFIG_SHOW_HEARTBEAT);
    EXPECT_TRUE(bench.next_request(device, "get_button_state"));
    EXPECT_TRUE(tab->isVisible());

    device.set("get_bootloader_mode", QuorbletDualButtonV2::BOOTLOADER_MODE_BOOTLOADER);
    ASSERT_TRUE(bench.wait_for([&] { return notice.isVisible(); }));
    EXPECT_FALSE(tab->isVisible());
    QTest::mouseClick(find_button(&notice, "Flash Quorblet"), Qt::LeftButton);
    EXPECT_THAT(bench.log, ElementsAre("update 0 a"));

    device.set("get_bootloader_mode", QuorbletDualButtonV2::BOOTLOADER_MODE_FIRMWARE);
    ASSERT_TRUE(bench.wait_for([&] { return tab->isVisible(); }));
    EXPECT_FALSE(notice.isVisible());
}

TEST(COMCUPlugin, OnlyFailedWritesOfTheUserAreReported) {
    std::atomic<int> reports = 0;
    const ExceptionReporter reporter([&](const QByteArray &, const std::stop_token &) {
        ++reports;
        return 1;
    });
    TabBench bench;
    bench.simulator.plug<QuorbletDualButtonV2>("abc").misbehave({.error_code = 3}, "set_status_led_config");
    PluginBase *tab = bench.add("abc");
    tab->api_device()->set_response_expected_all(true);
    tab->start_plugin();
    EXPECT_TRUE(bench.wait_for([&] { return tab->error_count() == 1; })) << "what was read is written back";
    tab->get_configs().back().actions.front()->trigger();
    EXPECT_TRUE(bench.wait_for([&] { return reports > 0; }));
    EXPECT_EQ(reports, 1);
}

TEST(InfoBar, ALateAnswerDoesNotUndoAChoice) {
    TabBench bench;
    for (const auto &[kind, getter, off] :
         {std::tuple<std::string, std::string, json>("master", "is_status_led_enabled", false),
          {"dual_button_v2", "get_status_led_config", 0}}) {
        SCOPED_TRACE(kind);
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        PluginBase *tab = bench.open("abc");
        bench.finish_calls();
        tab->stop_plugin();
        device.misbehave({.delay = 100ms}, getter);
        const size_t asked = device.requests(getter).size();
        tab->start_plugin();
        ASSERT_TRUE(bench.wait_for([&] { return device.requests(getter).size() > asked; }));
        tab->get_configs().back().actions.front()->trigger();
        bench.finish_calls();
        EXPECT_EQ(device.get(getter), off);
        bench.close("abc");
        bench.simulator.unplug("abc");
    }
}

TEST(Tabs, RetryCallsThatTheyNeedOnlyAtTheStart) {
    for (const auto &[kind, function] : {std::pair("dmx", "set_frame_callback_config"),
                                         {"sound_pressure_level", "set_spectrum_callback_configuration"},
                                         {"rgb_led_button", "get_button_state"},
                                         {"e_paper_296x128", "get_display_type"}}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        device.misbehave({.error_code = 3, .requests = 1}, function);
        bench.open("abc");
        EXPECT_TRUE(bench.wait_for([&] { return device.requests(function).size() == 2; }));
    }
}

TEST(Tabs, DropPendingReadsWhenTheyAreStopped) {
    TabBench bench;
    bench.simulator.plug<QuorbletDualButton>("abc");
    PluginBase *tab = bench.add("abc");
    std::atomic<int> reads = 0;
    std::binary_semaphore answer(0);
    const auto read = [&] {
        if (++reads == 1)
            answer.acquire();
        return 0;
    };
    tab->read_every(3'600'000, read, Ignore{});
    tab->start_plugin();
    EXPECT_TRUE(bench.wait_for([&] { return reads == 1; }));
    for (int i = 0; i < 3; ++i) {
        tab->stop_plugin();
        tab->start_plugin();
    }
    answer.release();
    bench.finish_calls();
    EXPECT_EQ(reads, 2);
}

TEST(COMCUPlugin, ResetRemovesTheTabFirst) {
    TabBench bench;
    auto &device = bench.simulator.plug<QuorbletDualButtonV2>("abc");
    const QPointer<PluginBase> tab = bench.open("abc");
    tab->get_actions().back().actions.front()->trigger();
    EXPECT_THAT(bench.log, ElementsAre("removed abc"));
    EXPECT_TRUE(bench.next_request(device, "reset"));
    EXPECT_TRUE(bench.wait_for([&] { return !tab; }));
}

TEST(DualButton, ShowsAndSwitchesBothSides) {
    TabBench bench;
    // Both generations show the same. The first one sends callbacks, the second one is polled.
    for (const bool second : {false, true}) {
        SCOPED_TRACE(second);
        auto &device = second ? bench.simulator.plug<QuorbletDualButtonV2>("abd")
                              : bench.simulator.plug<QuorbletDualButton>("abc");
        device.set("get_led_state", {{"led_l", 2}, {"led_r", 3}});
        device.set("get_button_state", {{"button_l", 1}, {"button_r", 0}});
        PluginBase *tab = bench.open(device.uid());
        ASSERT_TRUE(bench.wait_for([&] {
            return status_texts(tab) == QStringList{"Released, LED On", "Pressed, LED Off"};
        })) << status_texts(tab).join(" | ").toStdString();

        const auto buttons = tab->findChildren<QPushButton *>("button_auto_toggle");
        ASSERT_EQ(buttons.size(), 2);
        QTest::mouseClick(buttons[1], Qt::LeftButton);
        EXPECT_EQ(bench.next_request(device, "set_led_state"), json({{"led_l", 2}, {"led_r", 1}}));
        EXPECT_FALSE(buttons[1]->isEnabled());

        if (!second) {
            device.callback("CALLBACK_STATE_CHANGED", {0, 1, 0, 1});
            EXPECT_TRUE(bench.wait_for(
                [&] { return status_texts(tab) == QStringList{"Pressed, LED On", "Released, LED Off"}; }));
        }
    }
}

TEST(DualButton, KeepsTheOtherLEDAsItIs) {
    TabBench bench;
    auto &device = bench.simulator.plug<QuorbletDualButton>("abc");
    device.set("get_led_state", {{"led_l", 3}, {"led_r", 3}});
    device.misbehave({.error_code = 3, .requests = 1}, "get_led_state");
    PluginBase *tab = bench.open("abc");
    const auto on = tab->findChildren<QPushButton *>("button_led_on");
    EXPECT_TRUE(bench.wait_for([&] { return on[0]->isEnabled(); })) << "the read is retried";

    // A read from before the click is answered after it.
    tab->stop_plugin();
    device.misbehave({.delay = 100ms, .requests = 1}, "get_led_state");
    tab->start_plugin();
    on[0]->click();
    bench.finish_calls();
    on[1]->click();
    bench.finish_calls();
    EXPECT_EQ(device.get("get_led_state"), json({{"led_l", 2}, {"led_r", 2}}));
}

TEST(DualButton, KeepsASwitchedLEDWhenItsOldStateArrives) {
    for (const char *kind : {"dual_button", "dual_button_v2"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        device.set("get_led_state", {3, 3});
        PluginBase *tab = bench.open("abc");
        const auto on = tab->findChildren<QPushButton *>("button_led_on");
        ASSERT_TRUE(bench.wait_for([&] { return on[0]->isEnabled(); }));

        const auto wait_for_read = [&] {
            const size_t seen = device.requests("get_led_state").size();
            return bench.wait_for([&] { return device.requests("get_led_state").size() > seen; });
        };
        device.misbehave({.delay = 100ms}, "get_led_state");
        device.callback("CALLBACK_STATE_CHANGED", {1, 1, 3, 3}); // the first generation reads again after it
        ASSERT_TRUE(wait_for_read());
        on[0]->click();
        ASSERT_TRUE(wait_for_read());
        on[1]->click();
        bench.finish_calls();
        EXPECT_EQ(device.get("get_led_state"), json({{"led_l", 2}, {"led_r", 2}}));

        device.callback("CALLBACK_STATE_CHANGED", {1, 1, 3, 3}); // from before the clicks
        bench.hear_callbacks();
        EXPECT_FALSE(on[0]->isEnabled() || on[1]->isEnabled()) << "another click would write the old state back";
    }
}
