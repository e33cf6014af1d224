#include "simulator/devices/display_buttons.h"

static const Behaviour lcd_20x4("lcd_20x4", [](SimulatedDevice &device) { equip_display_buttons(device, 4); });
