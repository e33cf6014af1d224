#include "simulator/devices/ptc_probe.h"

static const Behaviour ptc_v2("ptc_v2", equip_ptc_probe);
