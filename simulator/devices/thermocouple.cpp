#include "simulator/devices/thermocouple_probe.h"

static const Behaviour thermocouple("thermocouple", equip_thermocouple_probe);
