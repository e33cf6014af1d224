#include "simulator/behaviour.h"

static const Behaviour voltage("voltage", [](SimulatedDevice &device) {
    device.live("get_voltage", [&] { return 12'080 + 40 * wave(device, 15s); });
});
