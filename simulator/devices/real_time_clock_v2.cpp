#include "simulator/devices/crystal_clock.h"

static const Behaviour real_time_clock_v2("real_time_clock_v2", equip_clock);
