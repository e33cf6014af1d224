#include "simulator/devices/ptc_probe.h"

static const Behaviour industrial_ptc("industrial_ptc", equip_ptc_probe);
