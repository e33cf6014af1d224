#include "simulator/behaviour.h"

static const Behaviour moisture("moisture", [](SimulatedDevice &device) {
    device.live("get_moisture_value", [&] { return 2'100 + 160 * wave(device, 60s); });
});
