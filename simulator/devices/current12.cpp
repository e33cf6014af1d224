#include "simulator/devices/electric_current.h"

static const Behaviour current12("current12", equip_electric_current);
