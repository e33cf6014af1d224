#pragma once

#include "bindings/main_board_device.h"
#include "plugin_system/parts/settings.h"

// Info bar entries for main boards. Not every firmware can switch the status LED. write_back is changed or never.
void add_status_led(PluginBase &tab, const MainBoardDevice &board, WriteBack write_back = WriteBack::changed);
void add_reset(PluginBase &tab, const MainBoardDevice &board);
