#include "simulator/devices/hand.h"

static const Behaviour rotary_poti("rotary_poti",
                                   [](SimulatedDevice &device) { equip_analog_poti(device, -150, 150); });
