#include "simulator/devices/io_channels.h"

#include "simulator/behaviour.h"

static const Behaviour industrial_digital_in_4_v2("industrial_digital_in_4_v2", equip_digital_inputs);
