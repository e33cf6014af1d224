#include "simulator/devices/relays.h"

static const Behaviour industrial_dual_relay("industrial_dual_relay", equip_two_relays);
