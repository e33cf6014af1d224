#include "simulator/devices/scale.h"

static const Behaviour load_cell("load_cell", equip_scale);
