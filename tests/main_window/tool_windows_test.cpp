#include <QProxyStyle>
#include <QShortcut>
#include <QSignalSpy>

#include "bindings/quorb_master.h"
#include "bindings/quorblet_dual_button_v2.h"
#include "core/inventory.h"
#include "main_window/developer_window.h"
#include "plugin_system/tab_window.h"
#include "tests/main_window/window_fixture.h"

class ToolWindowsTest : public WindowTest {};

TEST_F(ToolWindowsTest, ComeBackFromWhereTheyWereMinimised) {
    simulator.plug<QuorbMaster>("6abc", {.position = '0'});
    open();
    connect_to_simulator(1);
    click("button_data_logger");
    find<QTabWidget>("tab_widget")->setCurrentIndex(1);
    click("button_add_device");
    window->show_plugin("6abc");
    auto *tab = inventory().get_device_info("6abc")->tab_window.data();
    tab->untab();

    const std::pair<QWidget *, std::function<void()>> cases[] = {
        {find<QWidget>("tab_widget")->window(), [this] { click("button_data_logger"); }},
        {find<QWidget>("tree_available_devices")->window(), [this] { click("button_add_device"); }},
        {tab->window(), [this] { window->show_plugin("6abc"); }},
    };
    for (const auto &[tool, open_again] : cases) {
        SCOPED_TRACE(tool->windowTitle().toStdString());
        tool->showMinimized();
        open_again();
        EXPECT_FALSE(tool->isMinimized());
        EXPECT_SOON(tool->isActiveWindow());
    }
}

// Like KDE, activates list items with a single click.
struct OneClickStyle : QProxyStyle {
    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                  QStyleHintReturn *result) const override {
        return hint == SH_ItemView_ActivateItemOnSingleClick || QProxyStyle::styleHint(hint, option, widget, result);
    }
};

TEST_F(ToolWindowsTest, OneClickOnADeviceOnlySelectsIt) {
    simulator.plug<QuorbMaster>("6abc", {.position = '0'});
    open();
    connect_to_simulator(1);
    click("button_updates_flashing");
    click("button_data_logger");
    find<QTabWidget>("tab_widget")->setCurrentIndex(1);
    click("button_add_device");

    OneClickStyle style;
    for (const char *name : {"tree_devices", "tree_updates", "tree_available_devices"}) {
        SCOPED_TRACE(name);
        auto *tree = find<QTreeView>(name);
        tree->setStyle(&style);
        const QSignalSpy activated(tree, &QTreeView::activated);
        const QPoint row = tree->visualRect(tree->model()->index(0, 0)).center();
        QTest::mouseClick(tree->viewport(), Qt::LeftButton, {}, row);
        EXPECT_EQ(activated.size(), 0);
        EXPECT_TRUE(tree->currentIndex().isValid());
        QTest::mouseDClick(tree->viewport(), Qt::LeftButton, {}, row);
        EXPECT_EQ(activated.size(), 1);
        tree->setStyle(nullptr);
    }
}

TEST_F(ToolWindowsTest, FollowTheConnection) {
    simulator.plug<QuorbMaster>("6abc", {.position = '0'});
    auto &module = simulator.plug<QuorbletDualButtonV2>("xyz", {.parent = "6abc", .position = 'b'});
    open();
    click("button_advanced_functions");
    click("button_health_monitor");
    emit window->findChild<QShortcut *>()->activated();
    EXPECT_TRUE(find<QWidget>("button_force_garbage_collector")->isVisible());

    auto *board = find<QComboBox>("combo_quorb");
    const QAbstractItemModel *health = find<QTreeView>("tree_health")->model();
    for (int connection = 0; connection < 2; ++connection) {
        EXPECT_EQ(board->currentText(), "No Quorb found");
        connect_to_simulator(2);
        EXPECT_SOON(board->currentText() == "Master Quorb 1.0 [6abc] (2.4.10)" && board->isEnabled());
        EXPECT_SOON(health->rowCount(health->index(0, 0)) == 1);

        // The user disconnects during a call to a device.
        module.misbehave({.delay = std::chrono::milliseconds(300)}, "get_spiqnp_error_count");
        const size_t asked = module.requests("get_spiqnp_error_count").size();
        EXPECT_SOON(module.requests("get_spiqnp_error_count").size() > asked);
        click("button_connect");
        EXPECT_SOON(board->currentText() == "No Quorb found" && health->rowCount() == 0);
        EXPECT_SOON(text("button_connect") == "Connect");
    }
}
