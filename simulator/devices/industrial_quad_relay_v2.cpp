#include "simulator/devices/relays.h"

static const Behaviour industrial_quad_relay_v2("industrial_quad_relay_v2", equip_four_outputs);
