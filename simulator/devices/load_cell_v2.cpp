#include "simulator/devices/scale.h"

static const Behaviour load_cell_v2("load_cell_v2", equip_scale);
