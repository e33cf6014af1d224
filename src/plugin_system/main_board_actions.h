#pragma once

#include "bindings/main_board_device.h"
#include "plugin_system/plugin_base.h"

// What the info bar offers for main boards. Not every firmware has a status LED that can be switched.
void add_status_led(PluginBase &tab, const MainBoardDevice &board);
void add_reset(PluginBase &tab, const MainBoardDevice &board);
