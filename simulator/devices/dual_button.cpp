#include "simulator/devices/push_buttons.h"

static const Behaviour dual_button("dual_button", [](SimulatedDevice &device) { equip_push_buttons(device); });
