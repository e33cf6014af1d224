#include "simulator/devices/infrared_thermometer.h"

static const Behaviour temperature_ir("temperature_ir", equip_infrared_thermometer);
