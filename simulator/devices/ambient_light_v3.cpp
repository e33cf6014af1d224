#include "simulator/devices/illuminance.h"

static const Behaviour ambient_light_v3("ambient_light_v3", equip_illuminance);
