#include "simulator/devices/infrared_thermometer.h"

static const Behaviour temperature_ir_v2("temperature_ir_v2", equip_infrared_thermometer);
