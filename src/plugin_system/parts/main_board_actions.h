#pragma once

#include "bindings/main_board_device.h"
#include "plugin_system/plugin_base.h"
#include "widgets/controls.h"

// What the info bar offers for main boards. Not every firmware has a status LED that can be switched.
void add_status_led(PluginBase &tab, const MainBoardDevice &board, Echo echo = Echo::on_change);
void add_reset(PluginBase &tab, const MainBoardDevice &board);
