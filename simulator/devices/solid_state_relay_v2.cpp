#include "simulator/devices/relays.h"

static const Behaviour solid_state_relay_v2("solid_state_relay_v2", equip_solid_state_relay);
