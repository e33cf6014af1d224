#include "simulator/devices/passer_by.h"

static const Behaviour motion_detector("motion_detector", equip_passer_by);
