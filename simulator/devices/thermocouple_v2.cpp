#include "simulator/devices/thermocouple_probe.h"

static const Behaviour thermocouple_v2("thermocouple_v2", equip_thermocouple_probe);
