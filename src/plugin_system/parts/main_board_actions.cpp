#include "plugin_system/parts/main_board_actions.h"

#include <QScopedValueRollback>

void add_status_led(PluginBase &tab, const MainBoardDevice &board, Echo echo) {
    auto *action = new QAction("Status LED", &tab);
    action->setCheckable(true);
    const auto filling = std::make_shared<bool>(false);
    QObject::connect(action, &QAction::toggled, &tab, [&tab, board, echo, filling](bool enable) {
        if (!*filling || echo == Echo::on_change)
            tab.queue([=] { enable ? board.enable_status_led() : board.disable_status_led(); }, Ignore{},
                      *filling ? OnFailure::count : OnFailure::report);
    });
    QObject::connect(&tab, &PluginBase::started, action, [&tab, action, board, filling] {
        tab.queue([board] { return board.is_status_led_enabled(); },
                  [=](bool enabled) {
                      const QScopedValueRollback rollback(*filling, true);
                      action->setChecked(enabled);
                  });
    });
    tab.add_config({0, {}, {action}});
}

void add_reset(PluginBase &tab, const MainBoardDevice &board) {
    auto *action = new QAction("Reset", &tab);
    QObject::connect(action, &QAction::triggered, &tab, tab.queued([board] { board.reset(); }));
    tab.add_action({0, {}, {action}});
}
