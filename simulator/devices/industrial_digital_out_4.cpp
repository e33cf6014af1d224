#include "simulator/devices/module_group.h"

static const Behaviour industrial_digital_out_4("industrial_digital_out_4", equip_grouped_outputs);
