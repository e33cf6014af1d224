#include "main_board_actions.h"

void add_status_led(PluginBase &tab, const MainBoardDevice &board) {
    auto *action = new QAction("Status LED", &tab);
    action->setCheckable(true);
    QObject::connect(action, &QAction::toggled, &tab, tab.queued([board](bool enable) {
        enable ? board.enable_status_led() : board.disable_status_led();
    }));
    QObject::connect(&tab, &PluginBase::started, action, [&tab, action, board] {
        tab.queue([board] { return board.is_status_led_enabled(); },
                  [action](bool enabled) { action->setChecked(enabled); });
    });
    tab.add_config({0, {}, {action}});
}

void add_reset(PluginBase &tab, const MainBoardDevice &board) {
    auto *action = new QAction("Reset", &tab);
    QObject::connect(action, &QAction::triggered, &tab, tab.queued([board] { board.reset(); }));
    tab.add_action({0, {}, {action}});
}
