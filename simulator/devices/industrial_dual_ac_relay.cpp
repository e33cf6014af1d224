#include "simulator/devices/relays.h"

static const Behaviour industrial_dual_ac_relay("industrial_dual_ac_relay", equip_two_relays);
