#include "simulator/devices/hand.h"

static const Behaviour linear_poti_v2("linear_poti_v2", [](SimulatedDevice &device) { equip_poti(device, 0, 100); });
