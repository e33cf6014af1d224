#include "simulator/devices/relays.h"

static const Behaviour solid_state_relay("solid_state_relay", equip_solid_state_relay);
