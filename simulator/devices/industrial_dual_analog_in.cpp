#include "simulator/devices/mcp3911.h"

static const Behaviour industrial_dual_analog_in("industrial_dual_analog_in", equip_mcp3911);
