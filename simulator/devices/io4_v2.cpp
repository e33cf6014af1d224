#include "io_channels.h"

#include "simulator/behaviour.h"

static const Behaviour io4_v2("io4_v2", equip_io_channels);
