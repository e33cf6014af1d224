#include "io_channels.h"

#include "simulator/behaviour.h"

static const Behaviour io16_v2("io16_v2", equip_io_channels);
