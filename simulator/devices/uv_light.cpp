#include "simulator/devices/surroundings.h"

static const Behaviour uv_light("uv_light", [](SimulatedDevice &device) {
    device.live("get_uv_light", [&] { return 1'900 * get_sunshine(device); });
});
