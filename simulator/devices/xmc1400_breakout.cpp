#include "simulator/behaviour.h"

static const Behaviour xmc1400_breakout("xmc1400_breakout", [](SimulatedDevice &device) {
    device.live("get_count", [&] { return device.seconds(); });
});
