#pragma once

#include "bindings/main_board_device.h"
#include "plugin_system/plugin_base.h"
#include "widgets/controls.h"

// Info bar entries for main boards. Not every firmware can switch the status LED.
void add_status_led(PluginBase &tab, const MainBoardDevice &board, Echo echo = Echo::on_change);
void add_reset(PluginBase &tab, const MainBoardDevice &board);
