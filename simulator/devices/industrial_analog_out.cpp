#include "simulator/devices/linked_output.h"

static const Behaviour industrial_analog_out("industrial_analog_out", equip_linked_output);
