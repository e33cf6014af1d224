#include <QShortcut>

#include "bindings/quorb_master.h"
#include "bindings/quorblet_dual_button_v2.h"
#include "main_window/developer_window.h"
#include "main_window/window_fixture.h"

class ToolWindowsTest : public WindowTest {};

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

        // The connection ends while a device is being asked.
        module.misbehave({.delay = std::chrono::milliseconds(300)}, "get_spiqnp_error_count");
        const size_t asked = module.requests("get_spiqnp_error_count").size();
        EXPECT_SOON(module.requests("get_spiqnp_error_count").size() > asked);
        click("button_connect");
        EXPECT_SOON(board->currentText() == "No Quorb found" && health->rowCount() == 0);
        EXPECT_SOON(text("button_connect") == "Connect");
    }
}
