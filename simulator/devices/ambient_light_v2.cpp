#include "simulator/devices/illuminance.h"

static const Behaviour ambient_light_v2("ambient_light_v2", equip_illuminance);
