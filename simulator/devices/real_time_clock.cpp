#include "simulator/devices/crystal_clock.h"

static const Behaviour real_time_clock("real_time_clock", equip_clock);
