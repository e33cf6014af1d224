#include "simulator/devices/pins.h"

static const Behaviour io16("io16", [](SimulatedDevice &device) { equip_pins(device, 8, "port", "port_"); });
