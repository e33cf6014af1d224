#include "main_window/device_tabs.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QDialog>
#include <QErrorMessage>
#include <QSignalSpy>
#include <QSpinBox>
#include <QTest>

#include "core/async_call.h"
#include "core/inventory.h"
#include "plugin_system/plugin_base.h"
#include "plugin_system/tab_window.h"
#include "simulator/simulator.h"
#include "tests/support/print_qt.h"
#include "tests/support/soon.h"

using testing::ElementsAre, testing::UnorderedElementsAre;

namespace {

constexpr int AVAILABLE = IPConnection::ENUMERATION_TYPE_AVAILABLE,
              CONNECTED = IPConnection::ENUMERATION_TYPE_CONNECTED,
              DISCONNECTED = IPConnection::ENUMERATION_TYPE_DISCONNECTED;
constexpr uint16_t MASTER = 13, DUAL_BUTTON = 230;

// Announces devices by hand, in any order. The simulated daemon has none.
class DeviceTabsTest : public testing::Test {
protected:
    DeviceTabsTest() {
        async_start_thread();
        ipcon.set_timeout(0.1); // no device will answer
        ipcon.connect("127.0.0.1", simulator.port());
        tab_widget.addTab(new QWidget, "&Setup");
        device_tabs = std::make_unique<DeviceTabs>(&tab_widget, ipcon);
    }
    ~DeviceTabsTest() override {
        device_tabs->reset_view();
        async_next_session();
        ipcon.disconnect();
        async_stop_thread();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    void announce(const std::string &uid, const std::string &parent, char position, uint16_t kind = DUAL_BUTTON,
                  int type = AVAILABLE, uint8_t revision = 0) {
        device_tabs->enumerated({uid, parent, position, {1, 0, 0}, {2, 0, revision}, kind}, type);
        QTest::qWait(1);
    }
    PluginBase *plugin(const QString &uid) { return inventory().get_device_info(uid)->plugin; }
    QStringList tree() {
        QStringList rows;
        inventory().walk_devices(QString(), [&](const auto &info, const QString &parent) {
            rows.append(parent + "/" + info->uid);
            return rows.last();
        });
        return rows;
    }

    Simulator simulator;
    IPConnection ipcon;
    LongTabWidget tab_widget;
    std::unique_ptr<DeviceTabs> device_tabs;
};

} // namespace

TEST_F(DeviceTabsTest, DevicesComeInAnyOrder) {
    announce("xyz", "6abc", 'b');
    EXPECT_THAT(tree(), ElementsAre("/xyz"));
    announce("6abc", "0", '0', MASTER);
    EXPECT_THAT(tree(), ElementsAre("/6abc", "/6abc/xyz"));
    announce("", "0", '0', MASTER, DISCONNECTED);
    announce("6abc", "", 0, 0, DISCONNECTED);
    EXPECT_THAT(tree(), ElementsAre("/xyz"));
    EXPECT_EQ(tab_widget.count(), 2);
}

TEST_F(DeviceTabsTest, AChangedDeviceGetsANewTab) {
    announce("6abc", "0", '0', MASTER);
    announce("xyz", "6abc", 'b');
    const QPointer<PluginBase> tab = plugin("xyz");
    announce("xyz", "6abc", 'B');
    EXPECT_EQ(plugin("xyz"), tab) << "nothing has changed";

    announce("xyz", "6abc", 'b', DUAL_BUTTON, AVAILABLE, 1);
    EXPECT_NE(plugin("xyz"), tab) << "new firmware";
    announce("xyz", "6abc", 'c', DUAL_BUTTON, AVAILABLE, 1);
    EXPECT_THAT(tree(), ElementsAre("/6abc", "/6abc/xyz"));
    EXPECT_EQ(inventory().get_device_info("6abc")->connections_keys(), std::vector<QString>{"c"});
    EXPECT_EQ(tab_widget.count(), 3);
    EXPECT_TRUE(soon([&] { return tab.isNull(); })) << "the old tab goes";
}

TEST_F(DeviceTabsTest, ADeviceIsStillShownWhenItHasNewFirmware) {
    announce("x", "0", '0');
    announce("y", "0", '1');
    device_tabs->show_plugin("x");
    QSignalSpy started(plugin("y"), &PluginBase::started);
    device_tabs->hold(true); // as during flashing
    announce("x", "0", '0', DUAL_BUTTON, CONNECTED, 1);
    announce("x", "0", '0', DUAL_BUTTON, CONNECTED, 2);
    device_tabs->hold(false);
    EXPECT_TRUE(soon([&] { return tab_widget.currentWidget() == inventory().get_device_info("x")->tab_window; }));
    EXPECT_EQ(plugin("x")->plugin_state(), PluginBase::PLUGIN_STATE_RUNNING);
    EXPECT_EQ(started.size(), 0) << "another device was shown meanwhile";

    tab_widget.setCurrentIndex(0);
    announce("x", "0", '0', DUAL_BUTTON, CONNECTED, 3);
    EXPECT_EQ(tab_widget.currentIndex(), 0);
}

TEST_F(DeviceTabsTest, ARestartedDeviceRestartsItsTab) {
    announce("xyz", "0", '0');
    device_tabs->show_plugin("xyz");
    QSignalSpy started(plugin("xyz"), &PluginBase::started), stopped(plugin("xyz"), &PluginBase::stopped);
    announce("xyz", "0", '0', DUAL_BUTTON, CONNECTED);
    EXPECT_EQ(started.size(), 1);
    EXPECT_EQ(stopped.size(), 1);

    plugin("xyz")->stop_plugin();
    QSignalSpy resumed(plugin("xyz"), &PluginBase::resumed);
    announce("xyz", "0", '0', DUAL_BUTTON, CONNECTED);
    EXPECT_EQ(started.size(), 1);
    EXPECT_EQ(resumed.size(), 1) << "a tab that was left may have a window that goes on";
}

TEST_F(DeviceTabsTest, TheNewTabStartsBeforeTheOldOneStops) {
    announce("x", "0", '0');
    announce("y", "0", '1');
    device_tabs->show_plugin("x");
    QStringList order;
    QObject::connect(plugin("x"), &PluginBase::stopped, [&] { order.append("x stops"); });
    QObject::connect(plugin("y"), &PluginBase::started, [&] { order.append("y starts"); });
    device_tabs->show_plugin("y");
    EXPECT_THAT(order, ElementsAre("y starts", "x stops"));
}

TEST_F(DeviceTabsTest, WarnsOfTwoModulesAtOnePort) {
    QSignalSpy hot_plugged(device_tabs.get(), &DeviceTabs::hot_plugged);
    announce("6abc", "0", '0', MASTER);
    announce("x", "6abc", '0');
    announce("y", "6abc", '0');
    EXPECT_EQ(hot_plugged.size(), 0);
    announce("z", "6abc", 'a');
    announce("w", "6abc", 'a');
    ASSERT_EQ(hot_plugged.size(), 1);
    EXPECT_EQ(hot_plugged.first().first(), "6abc");
}

TEST_F(DeviceTabsTest, ModulesThatWereSwappedWhileTheConnectionWasLostAreReplaced) {
    const QSignalSpy hot_plugged(device_tabs.get(), &DeviceTabs::hot_plugged);
    announce("6abc", "0", '0', MASTER);
    announce("6def", "6abc", '1', MASTER);
    for (const char *uid : {"a1", "b1", "c1"})
        announce(uid, "6abc", uid[0]);
    announce("d1", "6def", 'd');
    announce("e1", "6def", 'a');
    inventory().get_device_info("c1")->tab_window->untab();
    device_tabs->show_plugin("d1");
    const QPointer<PluginBase> kept = plugin("e1");

    device_tabs->pause();
    device_tabs->resume();
    announce("c2", "6abc", 'c');
    announce("a1", "6abc", 'b');           // a1 and b1 have changed places
    announce("6ghi", "6abc", '1', MASTER); // instead of 6def, whose module d1 has gone with it
    announce("e1", "6def", 'a');
    announce("6abc", "0", '0', MASTER);
    announce("b1", "6abc", 'a');
    EXPECT_TRUE(soon([&] { return !inventory().get_device_info("6def"); }));
    EXPECT_THAT(tree(), UnorderedElementsAre("/6abc", "/6abc/6ghi", "/6abc/a1", "/6abc/b1", "/6abc/c2", "/e1"));
    EXPECT_EQ(hot_plugged.size(), 0);
    EXPECT_EQ(tab_widget.currentIndex(), 0) << "d1 was shown";
    EXPECT_EQ(tab_widget.count(), 7);
    EXPECT_EQ(plugin("e1"), kept);
}

TEST_F(DeviceTabsTest, ADetachedTabIsRemovedWithItsDevice) {
    announce("x", "0", '0');
    TabWindow *window = inventory().get_device_info("x")->tab_window;
    window->untab();
    EXPECT_EQ(tab_widget.count(), 1);
    EXPECT_EQ(plugin("x")->plugin_state(), PluginBase::PLUGIN_STATE_RUNNING);
    device_tabs->pause();
    window->close_toplevel_window();
    EXPECT_FALSE(tab_widget.isTabEnabled(1)) << "docked while the connection is lost";
    window->untab();
    const QPointer<QWidget> toplevel = window->window();
    announce("x", "0", '0', DUAL_BUTTON, DISCONNECTED);
    EXPECT_EQ(tab_widget.count(), 1);
    EXPECT_TRUE(soon([&] { return toplevel.isNull(); }));
}

TEST_F(DeviceTabsTest, DetachingShowsTheSetupPageWhereverItWasDragged) {
    announce("x", "0", '0');
    announce("y", "0", '1');
    tab_widget.tabBar()->moveTab(1, 0);
    device_tabs->show_plugin("y");
    inventory().get_device_info("y")->tab_window->untab();
    EXPECT_EQ(tab_widget.tabText(tab_widget.currentIndex()), "&Setup");
}

TEST_F(DeviceTabsTest, ALostConnectionDoesNotDisableModalDialogsAndMessages) {
    announce("xyz", "0", '0');
    const QErrorMessage message(plugin("xyz"));
    QDialog dialog(plugin("xyz"));
    QSpinBox field(&dialog);
    field.setRange(5000, 65535);
    dialog.open();
    dialog.activateWindow();
    field.setFocus();
    EXPECT_TRUE(soon([&] { return field.hasFocus(); }));
    field.selectAll();
    QTest::keyClicks(&field, "7");
    device_tabs->pause();
    EXPECT_FALSE(plugin("xyz")->isEnabled());
    EXPECT_TRUE(message.isEnabled());
    QTest::keyClicks(&field, "000");
    EXPECT_EQ(field.value(), 7000);
}

TEST_F(DeviceTabsTest, ADetachedTabKeepsTheFocusFromItsInfoBarAfterALostConnection) {
    announce("x", "0", '0');
    TabWindow *tab = inventory().get_device_info("x")->tab_window;
    tab->untab();
    tab->findChild<QWidget *>("button_more")->setFocus();
    device_tabs->pause();
    device_tabs->resume();
    tab_widget.show();
    tab_widget.activateWindow();
    EXPECT_TRUE(soon([&] { return tab_widget.isActiveWindow(); }));
    tab->activateWindow(); // the user returns
    EXPECT_TRUE(soon([&] { return tab->isActiveWindow(); }));
    EXPECT_EQ(tab->window()->focusWidget(), tab);
}

TEST_F(DeviceTabsTest, ATabThatWasFirstShownWithoutAConnectionKeepsItsUpdateIcon) {
    announce("x", "6abc", 'a');
    inventory().update_latest_fws({.plugin_infos = {{"dual_button", {.firmware_version_latest = {9, 0, 0}}}}});
    simulator.refuse_connections(true);
    simulator.close_connections();
    EXPECT_TRUE(soon([&] { return ipcon.get_connection_state() == IPConnection::CONNECTION_STATE_PENDING; }));
    device_tabs->pause();

    TabWindow *window = inventory().get_device_info("x")->tab_window;
    window->untab();
    window->close_toplevel_window();
    EXPECT_TRUE(tab_widget.tabBar()->tabButton(1, QTabBar::RightSide));
    inventory().reset_latest_fws();
}

TEST_F(DeviceTabsTest, ABurstOfDevicesGetsItsTabs) {
    constexpr int DEVICES = 200;
    const auto has_tabs = [this](int count) { return soon([&] { return tab_widget.count() == count; }); };
    for (int round = 0; round < 2; ++round) { // in the second round, the tabs of the first one are still being deleted
        for (int i = 0; i < DEVICES; ++i)
            device_tabs->enumerated({"x" + std::to_string(100 + i), "0", '0', {1, 0, 0}, {2, 0, 0}, DUAL_BUTTON},
                                    AVAILABLE);
        EXPECT_TRUE(has_tabs(1 + DEVICES));
        EXPECT_TRUE(soon([&] { return tab_widget.isTabVisible(1) && tab_widget.isTabVisible(DEVICES); }));
        device_tabs->reset_view();
        EXPECT_EQ(tab_widget.count(), 1);
        EXPECT_TRUE(tab_widget.isTabVisible(0));
    }
    EXPECT_TRUE(soon([&] { return tab_widget.findChildren<TabWindow *>().empty(); }));
}

TEST_F(DeviceTabsTest, ADeviceWithoutAValidUIDGetsTheErrorTab) {
    constexpr uint16_t NO_KIND = 9999;
    for (const char *uid : {"O0lI", "1", ""})
        announce(uid, "", 'a');
    announce("!", "6abc", 'a', NO_KIND);
    EXPECT_THAT(tree(), UnorderedElementsAre("/O0lI", "/1", "/", "/!"));
    for (int i = 1; i < tab_widget.count(); ++i)
        EXPECT_EQ(tab_widget.tabText(i), "Error");
    EXPECT_EQ(tab_widget.currentIndex(), 0);

    announce("$QUORBV", "0", '0');
    EXPECT_EQ(tab_widget.count(), 5) << "the viewer's own name";
    EXPECT_FALSE(inventory().get_device_info(Inventory::UID_QUORBV));
}
