#include "plugin_system/parts/main_board_actions.h"

#include "plugin_system/parts/info_bar_setting.h"

void add_status_led(PluginBase &tab, const MainBoardDevice &board, WriteBack write_back) {
    auto *action = new QAction("Status LED", &tab);
    action->setCheckable(true);
    const auto led = std::make_shared<InfoBarSetting>(tab);
    // toggled() is also emitted when the answer is shown, triggered() only when the user selects the action.
    QObject::connect(action, write_back == WriteBack::changed ? &QAction::toggled : &QAction::triggered, &tab,
                     [led, board](bool enable) {
                         led->write([=] { enable ? board.enable_status_led() : board.disable_status_led(); });
                     });
    QObject::connect(&tab, &PluginBase::started, action, [led, board, action] {
        led->read([board] { return board.is_status_led_enabled(); },
                  [action](bool enabled) { action->setChecked(enabled); });
    });
    tab.add_config({0, {}, {action}});
}

void add_reset(PluginBase &tab, const MainBoardDevice &board) {
    auto *action = new QAction("Reset", &tab);
    QObject::connect(action, &QAction::triggered, &tab, tab.queued([board] { board.reset(); }));
    tab.add_action({0, {}, {action}});
}
