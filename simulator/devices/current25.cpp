#include "simulator/devices/electric_current.h"

static const Behaviour current25("current25", equip_electric_current);
