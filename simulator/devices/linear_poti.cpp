#include "simulator/devices/hand.h"

static const Behaviour linear_poti("linear_poti", [](SimulatedDevice &device) { equip_analog_poti(device, 0, 100); });
