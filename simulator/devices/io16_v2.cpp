#include "simulator/devices/io_channels.h"

#include "simulator/behaviour.h"

static const Behaviour io16_v2("io16_v2", [](SimulatedDevice &device) { equip_io_channels(device); });
