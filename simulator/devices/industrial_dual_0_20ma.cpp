#include "simulator/devices/current_loop.h"

static const Behaviour industrial_dual_0_20ma("industrial_dual_0_20ma", equip_current_loops);
