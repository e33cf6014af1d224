#include "simulator/devices/ptc_probe.h"

static const Behaviour ptc("ptc", equip_ptc_probe);
