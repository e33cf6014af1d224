#include "simulator/devices/hand.h"

static const Behaviour rotary_poti_v2("rotary_poti_v2", [](SimulatedDevice &device) { equip_poti(device, -150, 150); });
