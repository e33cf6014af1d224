#include "simulator/devices/module_group.h"

static const Behaviour industrial_quad_relay("industrial_quad_relay", equip_grouped_outputs);
