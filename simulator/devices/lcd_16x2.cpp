#include "simulator/devices/display_buttons.h"

static const Behaviour lcd_16x2("lcd_16x2", [](SimulatedDevice &device) { equip_display_buttons(device, 3); });
